export { AccountPanel } from './account/AccountPanel';
export * from './glyphs';
export { MemoryPanel } from './MemoryPanel';
export { SettingsPanel } from './SettingsPanel';
