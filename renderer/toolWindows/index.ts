export { BILIBILI_COLLECT_TABS } from './socialCollect/bilibiliTabs';
