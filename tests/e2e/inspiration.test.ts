/*
 * Reads articles from a doubled feed service as a signed-in user, and checks two dangers: an
 * answer that arrives too late, and an article full of hostile markup. Both tests share one studio
 * and one login, and the second begins on the page the first has opened. Articles are put into the
 * feeds of the double and come to the page through the program.
 */
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { gate } from '../doubles';
import { doubles, main, openStudio, studio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

openStudio();
beforeAll(async () => {
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
});

test('what is typed while the first page is still on its way is what the list shows', async () => {
  const proxy = { path: '/functions/v1/miniflux-proxy', body: '/v1/entries?' };
  // The gate holds the first answer back until the test opens it, so the order of the two answers
  // is certain and not a matter of timing.
  const late = gate();
  const entries = [{ id: 1, title: 'Late', content: '', url: '', published_at: '', status: 'unread' }];
  // The list begins with today's, and shortly after midnight there are no others.
  doubles.hosted.feedsOf().add({ title: '灯塔日记' });
  doubles.hosted.answer(proxy, { delay: late.opened, json: { total: 1, entries } });
  await main.click('.top-bar__place ::-p-text(灵感库)');
  // The first request must have been caught before anything is typed; otherwise the search could
  // receive the delayed answer meant for it.
  await doubles.hosted.waitFor(proxy);
  await main.type('.reader-nav input', '灯塔');
  await main.waitFor('.entry-card ::-p-text(灯塔日记)');
  late.open();
  // Whatever the late answer does, it has done before the next one.
  await main.click('.entry-card [aria-label="加入收藏"]');
  await main.waitFor('.entry-card [aria-label="取消收藏"]');
  await expect.poll(() => doubles.hosted.feedsOf().entries.filter(({ starred }) => starred).length).toBe(2);
  expect(await main.text('.entry-list')).not.toContain('Late');
});

test('a hostile article is read in full, and can do nothing', async () => {
  const url = 'https://evil.example.com/posts/1';
  // Each piece attacks in its own way: a style that hides everything, a script, a paragraph laid
  // over the window under the id of the root, handlers, a form and a frame.
  const content = `<style>* { display: none }</style><script>window.hacked = true</script>
    <p id="root" class="tl-dialog__scrim" style="position: fixed; inset: 0; z-index: 999">First</p>
    <img src="x" onerror="window.hacked = true"><a href="javascript:window.hacked = true">Second</a>
    <form><input><button>Third</button></form><iframe src="${url}"></iframe> <a href="../about">About</a>`;
  doubles.hosted.feedsOf().add({ title: '灯塔 Evil', content, url });
  await main.click('.centred-page [aria-label="刷新"]');
  await main.click('.entry-open[aria-label$="灯塔 Evil"]');
  await main.waitFor('.reading ::-p-text(About)');
  // The four words are all that is left to read. Text of the style or script would show up here as
  // further words.
  expect((await main.text('.reading')).split(/\s+/)).toEqual(['First', 'Second', 'Third', 'About']);
  await main.click('.reading ::-p-text(Second)');
  await main.click('.reading ::-p-text(About)');
  // The relative link is resolved against the article, so ../about from /posts/1 becomes /about.
  // It is the only entry, so the click on Second opened nothing.
  await expect.poll(() => studio.opened()).toEqual(['https://evil.example.com/about']);
  // The script, the broken picture and the link would each have set this.
  expect(await main.evaluate('window.hacked')).toBeUndefined();

  await main.page.keyboard.press('Escape');
  await main.click('.entry-card ::-p-text(创建项目)');
  await main.click('[role="dialog"] [role="radio"] ::-p-text(通用)');
  const next = '[role="dialog"] .tl-button--primary:enabled';
  await main.click(next);
  await main.waitFor('[role="dialog"] h3 ::-p-text(分集结构)');
  await main.click(next);
  await main.waitFor('[role="dialog"] textarea');
  const topic = () => main.evaluate('document.querySelector("[role=dialog] textarea").value');
  // The title of the article has been carried through the steps of the dialog into the topic.
  expect(await topic()).toBe('灯塔 Evil');
});
