export { BILIBILI_COLLECT_TABS } from './socialCollect/collectTabs';
export { findToolPage, TOOL_PAGES } from './toolPages';
