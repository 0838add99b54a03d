export { AccountPanel } from './account/AccountPanel';
export { MemoryPanel } from './MemoryPanel';
export { SettingsPanel } from './SettingsPanel';
export { type LocalAsrEngine, useLocalAsrEngine } from './useLocalAsrEngine';
