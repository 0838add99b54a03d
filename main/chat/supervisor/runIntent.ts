// What the user's message and the orchestrator's reply are about, by the words they use.

/** The user wants unfinished work to go on. */
export function wantsToGoOn(message: string): boolean {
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
  return message.includes('策划全剧');
}

export function mentionsGenerationDispatch(text: string): boolean {
  return (
    /video-production-generate|asset-generator/i.test(text) ||
    (text.includes('生成资产') && /dispatch|query_workflows|已完成|完成报告/.test(text))
  );
}

export function hasGenerationReport(text: string): boolean {
  return /完成摘要|执行摘要|全流程已完成|下一步建议/.test(text);
}

/** The reply names the files, counts the nodes and says what is to be confirmed. */
export function hasPhase3CanvasSummary(text: string): boolean {
  return (
    /已生成文件|research\.md|canvas\.json/i.test(text) &&
    /节点统计|各类型节点|节点数量|待生成资产|\bidle\b|\bdone\b/i.test(text) &&
    /待你确认|confirm_creative|自动批准|按推荐方案/i.test(text)
  );
}
