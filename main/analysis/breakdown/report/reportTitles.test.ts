/*
 * Checks which titles and file names come out of headings and film names, mostly where a model
 * wrote "UNKNOWN".
 */
import { expect, test } from 'vitest';
import { sanitizeReportTitle, vudeziReportFileName, vudeziReportTitle } from './reportTitles';

/**
 * Months count from 0, so this is 5 March; a fixed day keeps the names independent of the clock.
 */
const day = new Date(2025, 2, 5);

test.each([
  ['# 视频拉片报告：《UNKNOWN 末班渡轮》', '末班渡轮'],
  ['text\n# “夜航: 上/下”\n# Second', '夜航 上下'],
  ['# 视频拉片报告', undefined],
  ['## 《末班渡轮》', undefined],
])('the title in %j is %s', (markdown, title) => expect(vudeziReportTitle(markdown)).toBe(title));

// Only the last ending goes: "my clip.v2.mp4" keeps its ".v2".
test.each([
  ['unknown_3_clip.mp4', '', '2025-03-05-clip-拉片报告.docx'],
  ['', '', '2025-03-05-拉片报告.docx'],
  ['my clip.v2.mp4', '# 视频拉片报告：《UNKNOWN》', '2025-03-05-my clip.v2-拉片报告.docx'],
])('the file for %j with the report %j is %s', (video, report, name) => {
  expect(vudeziReportFileName(video, report, day)).toBe(name);
});

test('a title fits into the name of a file', () => {
  expect(sanitizeReportTitle('Unknown_3_a:b?c')).toBe('abc');
  expect(sanitizeReportTitle('船'.repeat(100))).toHaveLength(72);
});
