export { fontCatalog, readyWorkspaceFonts, startFontCatalog } from './fontCatalog';
export { registerBundledFontProtocol } from './registerBundledFontProtocol';
