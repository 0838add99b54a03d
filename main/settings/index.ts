export { getDefaultNewApiBaseUrl, normalizeNewApiBaseUrl, trimTrailingSlashes } from './baseUrl';
export { buildDefaultSettings } from './defaultSettings';
export { getSettings, normalizeSettings, saveSettings, updateSettings } from './settingsFile';
