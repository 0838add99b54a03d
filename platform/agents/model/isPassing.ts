/** Limits that hold for moments, whatever else is said of quotas and payment. */
const SOON = /\bper (second|minute)\b|(try again|retry) (in|after) [\d.]+ ?m?s/;

/** Refusals of whoever asks, until he has mended his key, paid his bill or found a larger machine. */
const OF_ACCESS = [
  /(requires?|needs?) more (system |gpu |video )?memory/,
  /\b(invalid|incorrect|wrong|expired|missing|no)\b.{0,10}\b(api key|credentials)|api key.{0,20}(invalid|expired|disabled|not valid)/,
  /authentication (error|fail|required)|unauthenticated|unauthori[sz]ed|permission (denied|error)/,
  /(exceeded|insufficient|out of|not enough) .{0,20}(quota|balance|credit|funds)|quota .{0,10}(exceeded|used up|exhausted|not enough)/,
  /(密钥|令牌).{0,6}(无效|错误|过期)|无效的?(密钥|令牌)|余额不足|额度(不足|已?用[完尽])|欠费/,
];

/** Refusals of just what was asked: a model that is not known, or a content that is not wanted. */
const OF_ORDER = [
  /(unknown|invalid|unsupported) model|\bmodel\b.{0,60}(not found|not exist|not supported)/,
  /content (policy|filter|management)|moderation|inappropriate|\bflagged\b/,
  /模型.{0,40}不存在|敏感|违规/,
];

/** They stay, also where a gateway sends them as "too many requests" or as a fault of its own. */
const LASTING = [...OF_ACCESS, ...OF_ORDER];

const PASSING = [
  /overload|\bbusy\b|capacity|throttl|exhausted|rate limit|too many requests/,
  /unavailable|temporar|retry|try again later|timed? ?out|deadline exceeded/,
  /(server|internal|upstream|network|connection) error|bad gateway|disconnected|connection (reset|closed|refused)/,
  /繁忙|稍[后候]|重试|限流|频率|频繁|过载|超时|暂时/,
];

/** Answers whether the words of an error say something. */
function readerOf(words: string): (pattern: RegExp) => boolean {
  const text = words.toLowerCase().replace(/[_-]+/g, ' ');
  return (pattern) => pattern.test(text);
}

/** The gateway has nobody for the model: for a while, or at all. */
const NO_CHANNEL = /\bno (available )?channels?\b|(无|没有)可用的?渠道/i;

/**
 * Behind a status that else means a fault of the moment: the user is told why the request was refused, and not that the
 * service was late. Readers of the error's text find it there.
 */
export function verdictOn(status: number | undefined, words: string): string {
  const seemsLate = status !== undefined && ([408, 429].includes(status) || status >= 500);
  return seemsLate && (NO_CHANNEL.test(words) || !isPassing(status, words)) ? ', a refusal' : '';
}

/** Whether a refused request may succeed in a while, by its status and by all that the gateway says of the error. */
export function isPassing(status: number | undefined, words: string): boolean {
  const says = readerOf(words);
  if (!says(SOON) && LASTING.some(says)) return false;
  if (status === undefined) return says(SOON) || PASSING.some(says);
  return [408, 425, 429].includes(status) || (status >= 500 && status !== 501);
}

/** Whether the same request would be refused again, whoever sends it and whenever. */
export function isRefusedForGood(status: number | undefined, words: string): boolean {
  const says = readerOf(words);
  if (says(SOON) || OF_ACCESS.some(says)) return false;
  if (OF_ORDER.some(says)) return true;
  return [400, 413, 415, 422].includes(status ?? 0) && !PASSING.some(says);
}
