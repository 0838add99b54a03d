import { PLAN_SERIES_WORDS } from '../../../common/series';

// What the user's message is about, by the words it uses. Nothing here starts work.

/** The user speaks of going on, if only to say "not yet": the orchestrator should know where the plan stands. */
export function speaksOfGoingOn(message: string): boolean {
  return /继续|续跑|重试|恢复|continue|resume/i.test(message);
}

const WORKS =
  '(?:短片|视频|影片|片子|宣传片|广告|短剧|动画|vlog|MV|文章|推文|笔记|帖子|图文|文案|脚本|课件|幻灯片|PPT|演示文稿|海报)';
const MAKE = '(?:做|写|拍|剪|画|出|来|制作|生成|创作|策划|设计)';
const RESEARCH = '(?:调研|研究|分析|盘点|总结|对比|报告|看看|访问)';
const BETWEEN = `(?:(?!${RESEARCH}).)`;
const COUNTED = `${MAKE}[一两几二三四五六七八九十\\d]*[个条部支篇份套段期集张页组]${BETWEEN}*${WORKS}`;
const UNCOUNTED = `${MAKE}(?![的过了])${BETWEEN}{0,12}${WORKS}(?!的)`;
/** "做一条发小红书的短片" and "帮我写文案", but not "怎么拍一条短片", "做个调研看看视频" or "别人写的文章". */
const ORDER = new RegExp(`(?<!怎么|如何|怎样)${COUNTED}|(?:^|[我想要请再先并后])${UNCOUNTED}`, 'i');
const RESEARCH_AT_END = new RegExp(`${RESEARCH}[吧呢啊\\s]*$`);

/** The user orders a work, in one of the clauses. */
function ordersWork(message: string): boolean {
  return message
    .split(/[，。；：！？,.;:!?\n]/)
    .some((clause) => ORDER.test(clause) && !RESEARCH_AT_END.test(clause));
}

/** The user wants something looked up in the browser, and nothing made. */
export function isSupplementalBrowserResearchRequest(message: string): boolean {
  return (
    /浏览器|navigate|小红书|知乎|贴吧|微博|B站/i.test(message) &&
    /调研|研究|补充|看看|访问|一手信息/.test(message) &&
    !/制作.*视频|生成.*视频|写.*脚本|全流程/.test(message) &&
    !ordersWork(message)
  );
}

/** The user wants the whole series planned, not an episode. */
export function isWholeSeriesRequest(message: string): boolean {
  return message.includes(PLAN_SERIES_WORDS) || /\bplan the (?:whole |entire )?series\b/i.test(message);
}
