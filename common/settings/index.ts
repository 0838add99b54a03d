export type * from './AppSettings';
export * from './agentConfigs';
export * from './ConnectorSettings';
export * from './defaults';
export { isKeyPlaceholder, isKeyPreview, KEYCHAIN_PLACEHOLDER, previewOfKey } from './keyPlaceholder';
export { mergeChanges } from './mergeChanges';
export * from './models';
export * from './ownGateway';
export type { PreflightReport, ProbeResult } from './Preflight';
