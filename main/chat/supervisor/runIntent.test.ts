/*
 * Checks message by message that a look at a site counts as research alone unless one of the
 * clauses orders a work: “看看小红书，帮我做视频” fails by its second clause.
 */
import { expect, test } from 'vitest';
import { isSupplementalBrowserResearchRequest } from './runIntent';

test.each([
  ['帮我做一条发小红书的短片，先看看同行怎么拍', false],
  ['先看看知乎上怎么说，再写一篇讲咖啡的文章', false],
  ['研究一下B站的热门课程，然后做份十页的课件', false],
  ['看看小红书，帮我做视频', false],
  ['帮我写小红书文案，先看看同行的', false],
  ['调研小红书，然后制作一条视频', false],
  ['做个小红书调研，看看同行的视频', true],
  ['做个小红书调研看看同行的视频', true],
  ['做一份小红书短视频的调研', true],
  ['看看小红书上怎么拍一条短片', true],
  ['看看知乎上别人写的文章', true],
  ['我写的文章在知乎没人看，调研一下原因', true],
  ['用浏览器看看同类视频', true],
])('%s: only research is wanted: %s', (message, isResearch) => {
  expect(isSupplementalBrowserResearchRequest(message)).toBe(isResearch);
});
