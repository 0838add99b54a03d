export { type CollectorPage, withPage } from './CollectorPage';
export { checkBrowser } from './checkBrowser';
export type { PageScriptResult } from './parseMcpToolResponse';
