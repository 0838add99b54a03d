export { getDefaultNewApiBaseUrl, normalizeNewApiBaseUrl } from './baseUrl';
export { ensureBrowserControlEntry, toolServersToConnect } from './builtInToolServers';
export { renewNewApiCredentials, resolveLocalNewApiKey, resolveNewApiCredentials } from './credentials';
export { modelService } from './models/ModelService';
export { registerModelHandlers } from './models/registerModelHandlers';
export { registerValidationHandlers } from './preflight/registerValidationHandlers';
export { registerSettingsHandlers } from './registerSettingsHandlers';
export { getSettings, keepProjectsDirWhile, saveSettings, updateSettings } from './settingsFile';
export { withServerKeys } from './settingsKeys';
export { registerVoiceHandlers } from './voices/registerVoiceHandlers';
export { voiceService } from './voices/VoiceService';
export {
  appendPromptSuffix,
  getAllowedVoiceIds,
  getVoiceCatalogPromptSuffix,
  refreshVoiceCatalogContext,
} from './voices/voiceCatalog';
