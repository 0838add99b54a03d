/*
 * Checks both ways of reading an agent's reply. The first table covers finding exactly one valid
 * envelope, the second covers cutting plain text into document and chat summary, and which of the
 * two is displayed.
 */
import { expect, test } from 'vitest';
import { getDelegationDisplayText, parseDelegationEnvelope, splitDelegationOutput } from './delegationOutput';

/**
 * The artifact holds a brace and a quote: a scan that counted braces inside strings would miss the
 * object's end.
 */
const envelope = (fields: object = {}) =>
  JSON.stringify({
    version: 'v2',
    primitiveId: 'viral-writer',
    fileName: 'script.md',
    contentType: 'markdown',
    artifact: '# 脚本 {"',
    chatSummary: '写好了。',
    ...fields,
  });
const fenced = (text: string) => `\`\`\`json\n${text}\n\`\`\``;

// An invalid envelope beside a valid one is skipped, as the v1 case shows, while two valid ones
// are an error.
test.each([
  [envelope(), undefined],
  [`结果如下：\n${fenced(envelope())}\n${fenced('{"version":"v1"}')}`, undefined],
  [`结果 ${envelope()} 完毕`, undefined],
  [`${fenced(envelope())}\n${fenced(envelope())}`, 'multiple-valid-fenced-envelopes'],
  [`一 ${envelope()} 二 ${envelope()}`, 'multiple-valid-object-envelopes'],
  [envelope({ fileName: 'episodes/ep-001/script.md' }), 'no-valid-envelope'],
  [envelope({ primitiveId: 'videoEditor' }), 'no-valid-envelope'],
  ['  ', 'empty'],
])('an envelope in %.60s', (reply, error) => {
  const result = parseDelegationEnvelope(reply);
  if (error) expect(result).toEqual({ error });
  else expect(result).toMatchObject({ envelope: { primitiveId: 'viralWriter', chatSummary: '写好了。' } });
});

test.each([
  ['---\n# 脚本\n---\n正文\n---\n## 方案摘要\n要点', '# 脚本\n---\n正文', '## 方案摘要\n要点'],
  ['正文\n---\n其余', '正文', '其余'],
  ['# 脚本\n正文\n## 方案摘要\n要点\n## 附录\n更多', '# 脚本\n正文\n\n## 附录\n更多', '## 方案摘要\n要点'],
  ['脚本已完成。\n## 方案摘要\n要点\n## 正文\n全文', '## 正文\n全文', '脚本已完成。\n\n## 方案摘要\n要点'],
  ['脚本已完成，保存到 script.md。', '', '脚本已完成，保存到 script.md。'],
  ['只有正文', '只有正文', ''],
])('a plain reply is split: %j', (reply, artifact, chatSummary) => {
  expect(splitDelegationOutput(reply)).toEqual({ artifact, chatSummary, source: 'legacy' });
  expect(getDelegationDisplayText(reply)).toBe(chatSummary || artifact);
});
