export { BILIBILI_COLLECT_TABS } from './socialCollect/bilibiliTabs';
export { findToolPage, TOOL_PAGES } from './toolPages';
