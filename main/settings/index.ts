export { getDefaultNewApiBaseUrl, normalizeNewApiBaseUrl } from './baseUrl';
export { ensureBrowserControlEntry, toolServersToConnect } from './builtInToolServers';
export {
  isAccountSilent,
  knownGatewaySource,
  ownGatewayStandsIn,
  payerAt,
  readOwnCredentials,
  renewNewApiCredentials,
  resolveNewApiCredentials,
} from './credentials';
export { findMissingKinds, type MissingKind } from './models/findMissingKinds';
export { findOtherModel, replaceUnknownModel } from './models/findOtherModel';
export { modelService } from './models/ModelService';
export { markGatewayChoices } from './models/markGatewayChoices';
export { getKnownModelSettings, getModelSettings } from './models/modelsOfGateways';
export { registerModelHandlers } from './models/registerModelHandlers';
export { forgetOrderKeys, keepOrderKey, readOrderKey } from './orderKeys';
export { registerValidationHandlers } from './preflight/registerValidationHandlers';
export { registerSettingsHandlers } from './registerSettingsHandlers';
export {
  beforeProjectsDirChanges,
  getSettings,
  keepProjectsDirWhile,
  saveSettings,
  updateSettings,
} from './settingsFile';
export { withServerKeys } from './settingsKeys';
export { mapSecretTexts, parseMcpArgs } from './toolServerTexts';
export { registerVoiceHandlers } from './voices/registerVoiceHandlers';
export {
  appendPromptSuffix,
  getAllowedVoiceIds,
  getStoredVoiceIds,
  getVoiceCatalogPromptSuffix,
  getVoiceSampleAddresses,
  refreshVoiceCatalogContext,
  takeOwnVoices,
} from './voices/voiceCatalog';
