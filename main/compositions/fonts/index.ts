export { FontCatalogError } from './FontCatalogError';
export type { FontCatalogService, WorkspaceFontsReadiness } from './FontCatalogService';
export { fontCatalog, readyWorkspaceFonts, startFontCatalog } from './fontCatalog';
export { registerBundledFontProtocol } from './registerBundledFontProtocol';
