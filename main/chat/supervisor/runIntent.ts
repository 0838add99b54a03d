import { PLAN_SERIES_WORDS } from '../../../common/series';

// What the user's message is about, by the words it uses. Nothing here starts work.

/** The user speaks of going on, if only to say "not yet": the orchestrator should know where the plan stands. */
export function speaksOfGoingOn(message: string): boolean {
  return /继续|续跑|重试|恢复|continue|resume/i.test(message);
}

/** The user wants something looked up in the browser, and no film made. */
export function isSupplementalBrowserResearchRequest(message: string): boolean {
  return (
    /浏览器|navigate|小红书|知乎|贴吧|微博|B站/i.test(message) &&
    /调研|研究|补充|看看|访问|一手信息/.test(message) &&
    !/制作.*视频|生成.*视频|写.*脚本|全流程/.test(message)
  );
}

/** The user wants the whole series planned, not an episode. */
export function isWholeSeriesRequest(message: string): boolean {
  return message.includes(PLAN_SERIES_WORDS) || /\bplan the (?:whole |entire )?series\b/i.test(message);
}
