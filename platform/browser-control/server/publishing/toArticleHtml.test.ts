/*
 * Runs short Markdown samples through toArticleHtml and compares the HTML with a pattern or a
 * fragment. A row holds the Markdown, the piece expected and the pictures handed over with it; one
 * shared body converts it and also looks for script tags and event handlers that came through
 * alive.
 */
import { expect, test } from 'vitest';
import { toArticleHtml } from './toArticleHtml';

/**
 * AAAA is the default content, so a row gives its own only to tell two pictures apart or to hand
 * over a whole data address.
 */
const picture = (originalPath: string, base64 = 'AAAA') => ({ originalPath, base64, mimeType: 'image/png' });
const data = 'data:image/png;base64,AAAA';
/**
 * Encoded signs and a second parameter: the picture is found only if its address is compared as
 * written, without decoding.
 */
const served = 'http://127.0.0.1:9/?path=%2Fa%20b.png&x=1';

test.each([
  ['## 一\n\n| a |\n|-|\n| b |', /^<h2>一<\/h2>\n<table>/, []],
  [`![图](${served} "t")`, `src="${data}" alt="图"`, [picture(served)]],
  [`![图\\[1\\]](a.png)`, `src="${data}" alt="图[1]"`, [picture('a.png')]],
  ['<img alt="图[1]" src="a.png">', `src="${data}" alt="图[1]"`, [picture('a.png')]],
  // One picture's path is the end of another's.
  ['![](a.png) ![](data.png)', /BBBB.*AAAA/, [picture('data.png'), picture('a.png', 'BBBB')]],
  [`<img alt=x src='a.png'>`, `src="${data}" alt="x"`, [picture('a.png', data)]],
  [
    '<p align="center">\n  <img src="a.png">\n</p>',
    `<p><img src="${data}" alt="" /></p>`,
    [picture('a.png')],
  ],
  ['<img src=x onerror=alert(1)><script>alert(1)</script>', '&lt;script&gt;', []],
  ['**注意：**这是重点', '<p><strong>注意：</strong>这是重点</p>', []],
  ['每段3~5秒，全片10~15秒', '每段3~5秒，全片10~15秒', []],
  ['https://example.com，欢迎访问', '<a href="https://example.com">https://example.com</a>，欢迎访问', []],
  ['一<br>二<!-- 待定 -->\n三', /^<p>一<br \/>\n?二<br \/>\n?三<\/p>$/, []],
  ['[a](javascript:alert(1))', '<a href="">a</a>', []],
])('%s', (markdown, html, imageData) => {
  const result = toArticleHtml({ markdown, imageData });
  // A string may occur anywhere in the result, while a pattern can also pin its start, its end or
  // the order of two pictures.
  expect(result).toEqual(
    html instanceof RegExp ? expect.stringMatching(html) : expect.stringContaining(html),
  );
  expect(result).not.toMatch(/<script|onerror=/);
});
