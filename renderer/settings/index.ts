export { AccountPanel } from './account/AccountPanel';
export { SettingsPanel } from './SettingsPanel';
