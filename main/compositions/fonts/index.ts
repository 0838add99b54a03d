export { FontCatalogService } from './FontCatalogService';
export { fontCatalogService, readyWorkspaceFonts, startFontCatalog } from './fontCatalog';
export { registerBundledFontProtocol } from './registerBundledFontProtocol';
