/*
 * Checks the rewriting of picture addresses, where Markdown and HTML pictures change and those in
 * code or on the web stay, and the turning of HTML pictures into Markdown.
 */
import { expect, test } from 'vitest';
import { htmlImagesToMarkdown, withPictureAddresses } from './articlePictures';

const served = (address: string) => (address.startsWith('https:') ? undefined : `http://x/${address.length}`);

test.each([
  ['![a](images/a.png "Tea") b', '![a](http://x/12 "Tea") b'],
  ['[![a](<a b(1).png>)](https://x)', '[![a](http://x/10)](https://x)'],
  ['![a \\] b][tea]\n\n[tea]: tea.png', '![a \\] b](http://x/7)\n\n[tea]: tea.png'],
  [
    `text <img alt="a.png" src='a.png'> ![](https://y/b.png)`,
    `text <img alt="a.png" src="http://x/5"> ![](https://y/b.png)`,
  ],
  ['<p>\n<img src=a.png>\n</p>', '<p>\n<img src="http://x/5">\n</p>'],
  ['`![a](a.png)`\n\n    ![a](a.png)', '`![a](a.png)`\n\n    ![a](a.png)'],
])('the pictures of %s', (markdown, result) => {
  expect(withPictureAddresses(markdown, served)).toBe(result);
});

test.each([
  [`a <img src='a b.png' alt=x> b`, 'a ![x](<a b.png>) b'],
  ['<IMG alt="no source">', '<IMG alt="no source">'],
  ['<p align="center"><img src="a.png"></p>', '<p align="center">\n\n![](a.png)\n\n</p>'],
])('%s is shown', (markdown, result) => {
  expect(htmlImagesToMarkdown(markdown).trim()).toBe(result);
});
