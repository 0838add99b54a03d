export { AccountPanel } from './account/AccountPanel';
export * from './glyphs';
export { PersonaPanel } from './personas/PersonaPanel';
export { SettingsPanel } from './SettingsPanel';
