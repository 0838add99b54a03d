export { AccountPanel } from './account/AccountPanel';
export { MemoryPanel } from './MemoryPanel';
export { SettingsPanel } from './SettingsPanel';
export { describeResolveMcp } from './toolServers/describeResolveMcp';
export { type LocalAsrEngine, useLocalAsrEngine } from './useLocalAsrEngine';
export { useResolveMcp } from './useResolveMcp';
export { useResolveWork } from './useResolveWork';
