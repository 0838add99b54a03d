/*
 * Runs the publishing tool against a local picture server and a fake browser, to show that a cover
 * at a loopback address fails the article before the server gets a request.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import type { ToolContext } from '../tools/BrowserTool';
import { publishingTools } from './publishingTools';

test('a cover that only the user’s own network shows stops the article, and nobody there is asked', async () => {
  const asked: unknown[] = [];
  const camera = createServer(({ url }, response) => {
    asked.push(url);
    response.writeHead(200, { 'Content-Type': 'image/png' }).end('bedroom');
  });
  await new Promise<void>((ready) => camera.listen(0, '127.0.0.1', ready));
  const commands: string[] = [];
  // `push` returns the new length, so each question is answered with true and the user counts as
  // signed in.
  const chosen = { ask: async (command: string) => commands.push(command) > 0 };
  const context = { browser: { findChosen: async () => chosen }, signal: new AbortController().signal };
  const publish = publishingTools.find(({ name }) => name === 'publish_article')!;
  for (const host of ['127.0.0.1', 'localhost']) {
    const coverImage = `http://${host}:${(camera.address() as AddressInfo).port}/snapshot.png`;
    const article = { title: 'Sea', markdown: 'Sea', coverImage };
    const wish = { targets: ['zhihu'], mode: 'direct', article };
    const [answer] = await publish.run(wish, context as unknown as ToolContext);
    expect(answer).toMatchObject({ text: expect.stringContaining(`封面图片无法读取：${coverImage}`) });
  }
  camera.close();
  expect(asked).toEqual([]);
  // Only the sign-in question reached the browser: the cover is awaited before `publishOn` starts,
  // so its failure comes before the editor is opened.
  expect(new Set(commands)).toEqual(new Set(['hasCookie']));
});
