export { BILIBILI_COLLECT_TABS } from './socialCollect/collectTabs';
export { TOOL_PAGES } from './toolPages';
