/*
 * Runs the studio from a typed wish to the finished work, once for a film and once for an article.
 * The film passes its documents one by one, and a change asked for in the script has to reach the
 * page that is rendered.
 */
import { existsSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { expectFilm, expectNothingTwice, maker, openForEachFilm, WISH } from './wholeFilm';

openForEachFilm();

test('a sentence becomes a film, with one change on the way', async () => {
  await maker.say(WISH);
  await maker.approve('research.md');
  await maker.judge('script.md', '把“天还没亮”改成“天快亮了”');
  await maker.window.waitFor('.chat-list ::-p-text(天快亮了)');
  await maker.approve('script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json');
  await maker.answer('就按这个方案');
  await maker.generate();
  await maker.waitForCut();
  await maker.render();
  await expectFilm(await maker.film());
  // The angle brackets show that the changed words stand alone as the text of an element.
  expect(readFileSync(maker.path('index.html'), 'utf8')).toContain('>天快亮了。<');
  expectNothingTwice();
});

test('an article is written when one is asked for, and nothing else', async () => {
  await maker.say('写一篇关于灯塔的文章');
  await expect.poll(() => existsSync(maker.path('article.md'))).toBe(true);
  expect(readFileSync(maker.path('article.md'), 'utf8')).toContain('# 灯塔');
  // The composer takes text again once the turn is over; only then does a missing research file
  // prove anything.
  await maker.window.waitFor('.composer__text:enabled');
  expect(existsSync(maker.path('research.md'))).toBe(false);
});
