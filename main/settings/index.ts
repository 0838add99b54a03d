export { getDefaultNewApiBaseUrl, normalizeNewApiBaseUrl, trimTrailingSlashes } from './baseUrl';
export { ensureBrowserControlEntry, toolServersToConnect } from './builtInToolServers';
export {
  formatEdgeFunctionError,
  type GatewayCredentials,
  resetNewApiCredentials,
  resolveLocalNewApiKey,
  resolveNewApiCredentials,
} from './credentials';
export { buildDefaultSettings, builtInVoices } from './defaultSettings';
export { type ModelService, modelService } from './models/ModelService';
export { registerModelHandlers } from './models/registerModelHandlers';
export { registerValidationHandlers } from './preflight/registerValidationHandlers';
export { registerSettingsHandlers } from './registerSettingsHandlers';
export { getSettings, normalizeSettings, saveSettings, updateSettings } from './settingsFile';
export { registerVoiceHandlers } from './voices/registerVoiceHandlers';
export { voiceService, voicesOrDefault } from './voices/VoiceService';
export {
  appendPromptSuffix,
  buildVoiceCatalogPrompt,
  getAllowedVoiceIds,
  getVoiceCatalogPromptSuffix,
  refreshVoiceCatalogContext,
  voiceIdsOf,
} from './voices/voiceCatalog';
