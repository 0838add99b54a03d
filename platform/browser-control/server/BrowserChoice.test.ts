/*
 * Checks which browser counts as the chosen one, with a running server and played browsers that
 * speak the extension's side over real WebSockets. Each played browser proves its token, sends
 * back the cookie it was given and answers with its own name, so an expectation shows who was
 * asked. The test is one long story: every step builds on the links, cookies and choice left by
 * those before, so none can be moved or run alone. A temporary file carries the choice over the
 * restart.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { EXTENSION_ID, prove, type ToExtension } from '../protocol';
import { type RunningServer, startServer } from './startServer';

const choiceFile = join(mkdtempSync(join(tmpdir(), 'choice-')), 'choice.json');
let server: RunningServer;
const start = async () => {
  server = await startServer({ port: 0, token: 'right', choiceFile });
};
beforeAll(start);
afterAll(() => server.stop());

/** A browser with the extension, which answers every command with its name. */
class PlayedBrowser {
  cookie: string | undefined;
  private socket: WebSocket | undefined;

  constructor(
    private readonly name: string,
    private readonly keepsCookies = true,
  ) {}

  async come(token = 'right'): Promise<this> {
    const headers = { ...(this.cookie && { cookie: `other=1; ${this.cookie}` }) };
    const origin = `chrome-extension://${EXTENSION_ID}`;
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}/extension`, { origin, headers });
    this.socket = socket;
    socket.on('upgrade', ({ headers }) => {
      if (this.keepsCookies) this.cookie = headers['set-cookie']?.[0]?.split(';')[0];
    });
    // A refusal settles this too, through the close, so `come('wrong')` resolves just as a
    // successful link does.
    await new Promise<void>((settled) => {
      socket.on('close', () => settled());
      socket.on('message', async (data) => {
        const message: ToExtension = JSON.parse(data.toString());
        if ('challenge' in message) {
          const challenges = { server: message.challenge, extension: 'own' };
          socket.send(
            JSON.stringify({ proof: await prove(token, 'extension', challenges), challenge: 'own' }),
          );
        } else if ('proof' in message) settled();
        else if ('id' in message) socket.send(JSON.stringify({ id: message.id, answer: this.name }));
      });
    });
    return this;
  }

  /** As the extension does it: the new link is made while the old one still closes. */
  press(token?: string): Promise<this> {
    // Closed without a code, the link ends at the server with 1005, the only code that counts as a
    // press.
    this.socket?.close();
    return this.come(token);
  }

  async leave(how: 'closed' | 'broken' = 'closed'): Promise<void> {
    const countLinks = () => Reflect.get(server.browser, 'linked').length;
    const before = countLinks();
    // Neither 1001 nor the 1006 of a terminated socket is a press, so the choice stays as it was.
    if (how === 'closed') this.socket?.close(1001);
    else this.socket?.terminate();
    await expect.poll(countLinks, { interval: 5 }).toBe(before - 1);
  }
}

/**
 * Cuts short a wait that may last ten seconds; `chosen` turns the failure into undefined.
 */
const findChosen = () => server.browser.findChosen(AbortSignal.timeout(200));
const chosen = async () => {
  const browser = await findChosen().catch(() => undefined);
  return browser?.ask('listTabs', undefined);
};

test('the browser in which "Connect" was pressed last is the chosen one, as long as that is known', async () => {
  const [work, own] = [new PlayedBrowser('work'), new PlayedBrowser('own')];
  const forgetful = new PlayedBrowser('forgetful', false);
  await work.come();
  expect(await chosen()).toBe('work');
  await own.come();
  expect(await chosen()).toBeUndefined();
  await work.press();
  expect(await chosen()).toBe('work');
  await own.leave();
  await own.come();
  expect(await chosen()).toBe('work');

  // All but the publishing do without it.
  await work.leave('broken');
  expect(await chosen()).toBeUndefined();
  expect(await server.browser.ask('listTabs', undefined)).toBe('own');
  await work.come();
  expect(await server.browser.ask('listTabs', undefined)).toBe('work');

  // Bound to the id of "work" from here on, whoever is chosen later.
  const publishing = await findChosen();
  await own.press('wrong');
  await own.press();
  expect(await chosen()).toBe('own');
  expect(await publishing.ask('listTabs', undefined)).toBe('work');

  await forgetful.come();
  expect(await chosen()).toBeUndefined();
  // It returns within two seconds of a 1005, so the server gives it its former id although it
  // brings no cookie.
  for (let presses = 0; presses < 5; presses++) {
    await forgetful.press();
    expect(await chosen()).toBe('forgetful');
  }
  await forgetful.leave('broken');
  await forgetful.come();
  expect(await chosen()).toBeUndefined();

  await own.press();
  const kept = () => `tessaloom-browser=${JSON.parse(readFileSync(choiceFile, 'utf8')).chosen}`;
  // The file is written asynchronously after the choice, so the restart has to wait for it.
  await expect.poll(kept, { interval: 5 }).toBe(own.cookie);
  server.stop();
  await start();
  // "work" comes last, so being the newest link must not be enough.
  for (const browser of [work, own, work]) await browser.come();
  expect(await chosen()).toBe('own');
  // Given the right token after a wrong one: that was by hand.
  await work.leave();
  await work.come('wrong');
  await work.come();
  expect(await chosen()).toBe('work');
});
