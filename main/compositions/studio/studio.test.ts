/*
 * Tests the preview service with real processes and ports, while small scripts play the renderer's
 * command line. Each test sets its script before it opens a preview, and all previews are closed
 * after each test. A working script prints a line with the film cookie, which the service needs to
 * see before it treats the preview as ready.
 */
import { mkdirSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { createServer as createWebServer } from 'node:http';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { moveHome, playRenderer } from '../fixtures';
import { closeProjectStudios, ZeravuraruStudioService } from './ZeravuraruStudioService';

let workspace: string;
beforeAll(() => {
  workspace = join(moveHome(), 'film');
  mkdirSync(workspace);
});
afterEach(() => ZeravuraruStudioService.closeAll());

/** Answers with the number of its process. */
const PREVIEW = `import { createServer } from 'node:http';
const port = Number(process.argv[4]);
createServer((_, response) => response.end(String(process.pid)))
  .listen(port, '127.0.0.1', () => console.log(\`The film is shown at http://localhost:\${port} to who sends the cookie film=abc\`));`;
const open = (key: string) =>
  ZeravuraruStudioService.openInternal(workspace, key, { aspectRatio: '9:16', showWindow: false });
const read = async (port: number) => (await fetch(`http://127.0.0.1:${port}`)).text();
const isAlive = (pid: number) => {
  try {
    // Signal 0 is not delivered: kill returns true while the process exists and throws once it is
    // gone.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test('each workspace has one preview on a port of its own, also when several start at once', async () => {
  playRenderer(PREVIEW);
  // The second request for "a" finds the entry that the first put in the map before waiting for
  // anything, so both get one process.
  const [a, again, b] = await Promise.all([open('a'), open('a'), open('b')]);
  expect(again.port).toBe(a.port);
  expect(b.port).not.toBe(a.port);
  expect(ZeravuraruStudioService.getAllSessions()).toEqual([a, b]);
  expect(await readFile(join(workspace, 'index.html'), 'utf8')).toContain(
    'data-width="720" data-height="1280"',
  );
  const pid = Number(await read(a.port));
  expect(pid).not.toBe(Number(await read(b.port)));

  // Its process ends by itself: the next request starts another.
  process.kill(pid, 'SIGKILL');
  // The service may notice the kill a little late, and open can hand out the old session until
  // then. Polling asks again until another process answers.
  await expect.poll(() => open('a').then(({ port }) => read(port))).not.toBe(String(pid));
  await ZeravuraruStudioService.close('a');
  await expect(read(a.port)).rejects.toThrow();
  await ZeravuraruStudioService.close('never opened');

  // The key starts with "b::", so closing project b must end this preview together with b's own.
  const episode = await open('b::ep-001');
  await closeProjectStudios('b');
  await expect(read(b.port)).rejects.toThrow();
  await expect(read(episode.port)).rejects.toThrow();
});

test('a port that somebody else holds is passed over', async () => {
  playRenderer(PREVIEW);
  // The first preview only shows which port the service picks, so that the other server can take
  // exactly that one.
  const first = await open('a');
  await ZeravuraruStudioService.close('a');
  const other = createServer();
  await new Promise<void>((ready) => other.listen(first.port, '127.0.0.1', ready));
  expect((await open('a')).port).not.toBe(first.port);
  other.close();
});

test('a port that another program takes while the preview starts is left to it', async () => {
  const asked = join(workspace, 'asked');
  // The first run notes its port in `asked` and holds back until `taken` exists, which leaves time
  // to occupy the port. The second run finds `asked` and listens at once.
  playRenderer(
    `import fs from 'node:fs'; import { setTimeout as sleep } from 'node:timers/promises';
if (!fs.existsSync('asked')) { fs.writeFileSync('asked', process.argv[4]); while (!fs.existsSync('taken')) await sleep(20); }
${PREVIEW}`,
  );
  const opened = open('a');
  await expect.poll(() => readFile(asked, 'utf8').catch(() => '')).toMatch(/^\d+$/);
  const port = Number(await readFile(asked, 'utf8'));
  const other = createWebServer((_, response) => response.end('another film'));
  await new Promise<void>((ready) => other.listen(port, '127.0.0.1', ready));
  // Whoever asks the port by now gets an answer, and not from us.
  await sleep(700);
  // Lets the first script go on. It cannot listen on the occupied port and exits, and startPreview
  // tries again with another port because this one is no longer free.
  await writeFile(join(workspace, 'taken'), '');
  const preview = await opened;
  expect(preview.port).not.toBe(port);
  // The answer is the process id of the session's own child, so it does not come from the other
  // server.
  expect(await read(preview.port)).toBe(String(preview.process.pid));
  other.close();
});

test('a preview that cannot start says why, and one that is closed meanwhile leaves no process', async () => {
  playRenderer('console.error("There is no index.html"); process.exit(1)');
  await expect(open('a')).rejects.toThrow('exited early (code: 1):\nThere is no index.html');

  playRenderer(
    // Deaf to being told to end, as one is that has too much to do.
    `import fs from 'node:fs'; process.on('SIGTERM', () => {}); fs.writeFileSync('pid', String(process.pid)); setInterval(() => {}, 1000)`,
  );
  const starting = open('a');
  // Attached before the close, so the rejection already has a handler when it comes.
  const isRefused = expect(starting).rejects.toThrow('The preview was closed');
  const pid = () => readFile(join(workspace, 'pid'), 'utf8').then(Number, () => 0);
  // Waits until the script has written its id. By then it also ignores SIGTERM, so the close below
  // meets a process that is running and deaf.
  await expect.poll(pid).toBeGreaterThan(0);
  await ZeravuraruStudioService.close('a');
  await isRefused;
  // No polling is needed: close waits for the start to fail, and that happens only after the
  // process has ended.
  expect(isAlive(await pid())).toBe(false);
});
