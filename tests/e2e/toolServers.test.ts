/*
 * Lets a scripted model call the tools of a real MCP server that runs as a child process, and
 * kills that process during a call. Each tool result is read from the request that the studio
 * sends to the model next. The second test needs the first: it deletes the talk held there and
 * checks that the picture from it leaves the disk.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let projectId: string;

openStudio();
beforeAll(async () => {
  [projectId = ''] = await addProjects(main, 'Harbour');
});

/**
 * Builds a model reply that asks for one tool. The prefix carries the name under which the server
 * is connected below, so `echo` becomes `mcp_everything_echo`.
 */
const use = (name: string, args: object = {}) => ({
  toolCalls: [{ name: `mcp_everything_${name}`, arguments: args }],
});

test('a public tool server in a talk: its answers, a picture, and its death in the middle', async () => {
  const entry = import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js');
  const pidFile = join(doubles.home, 'server.pid');
  // The process notes its own id before it loads the server, so the test can kill exactly this
  // one. JSON.stringify turns both paths into valid string literals for the code.
  const code = `require('fs').writeFileSync(${JSON.stringify(pidFile)}, String(process.pid)); import(${JSON.stringify(entry)})`;
  const config = {
    name: 'everything',
    transport: 'stdio' as const,
    command: process.execPath,
    args: JSON.stringify(['-e', code]),
  };
  expect(await main.evaluate((server) => appBridge.mcp.connect({ config: server }), config)).toMatchObject({
    success: true,
  });

  const { chat } = doubles.gateway;
  const heard: string[] = [];
  // Records the last message of a request before giving the scripted reply. So `heard[0]` is what
  // the user typed, and `heard[1]` is the result of the call made by the first reply.
  const next = (reply: object) => (request: { messages: { content: unknown }[] }) => {
    heard.push(JSON.stringify(request.messages.at(-1)!.content));
    return reply;
  };
  chat.reply(
    { tool: 'mcp_everything_echo' },
    next(use('get-sum', { a: 20, b: 22 })),
    next(use('get-structured-content', { location: 'Chicago' })),
    next(use('get-tiny-image')),
    next(use('trigger-long-running-operation', { duration: 30, steps: 30 })),
    next(use('echo', { message: 'back again' })),
    next({ text: '都试过了。' }),
  );
  await main.click('.project-card ::-p-text(Harbour)');
  await main.type('.composer__text:enabled', '试试这些工具');
  await main.click('.composer__send.tl-button--primary:enabled');
  // The fourth request carries the tiny image and is answered with the long call. Its 30 seconds
  // leave time to see the tool at work and kill the server.
  await expect.poll(() => heard.length).toBe(4);
  await main.waitFor('.tool-at-work ::-p-text(long-running)');
  process.kill(Number(readFileSync(pidFile, 'utf8')));
  await main.waitFor('.chat-list ::-p-text(都试过了。)');

  expect(heard[1]).toContain('42');
  // An answer that carried the same data twice would match twice.
  expect(heard[2]!.match(/humidity/g)).toHaveLength(1);
  expect(heard[3]).toContain('data:image/png;base64,');
  // The gap of one to six characters leaves room for the colon and for quotes that were escaped
  // when the content was turned into JSON.
  expect(heard[4]).toMatch(/success.{1,6}false/);
  // The call after the kill gets a real answer, so the server must be running again by then.
  expect(heard[5]).toContain('back again');
  await main.waitFor('.image-results img[data-loaded]');
});

test('the picture goes with its talk', async () => {
  const folder = join(doubles.home, '.tessaloom/projects', projectId, '.talk');
  expect(readdirSync(folder)).toHaveLength(1);
  const place = { projectId, stageId: 'topic' };
  expect(await main.evaluate((talk) => appBridge.chat.delete(talk), place)).toMatchObject({ success: true });
  // The folder itself has to stay, as reading a missing one would throw.
  expect(readdirSync(folder)).toEqual([]);
});
