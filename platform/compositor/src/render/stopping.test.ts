/*
 * Runs the real program on small workspaces and checks what remains after a render is stopped,
 * loses one of its processes or films a page that tries to reach out. Most tests start the program
 * as a child, wait for a word in its output to learn how far it has come, then send a signal to it
 * or to one of its helpers. The outcome is read from the exit code, the process table, the
 * temporary folder and the film. The child's process id, built into the scratch name, ties
 * processes and folders to one run.
 */
import type { ChildProcess } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { ffmpeg, makeWorkspace, program, readFilm } from '../../test/program';
import { findBrowsers } from '../engine/findBrowsers';

/**
 * The default is long enough that a render is still busy when the signal comes: 10 s make 300
 * frames in a test below, so 600 s would make 18,000.
 */
const page = (body: string, duration = 600) =>
  `<div data-composition-id="film" data-duration="${duration}" data-width="64" data-height="48">${body}</div>`;

/** Browsers and FFmpeg runs of one workspace: the former have its scratch folder in their arguments, the latter work in it. */
function processesIn(folder: string, scratch: string): string[] {
  return readdirSync('/proc').filter((id) => {
    // /proc also holds entries that are not processes; those of processes are plain numbers.
    if (!/^\d+$/.test(id)) return false;
    try {
      return (
        readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(scratch) ||
        readlinkSync(`/proc/${id}/cwd`) === folder
      );
    } catch {
      // A process can end between the listing and the reading; it then counts as gone.
      return false;
    }
  });
}

/**
 * Leaving the loop destroys the stream, so this can wait once per child. It also returns when the
 * output ends without the words.
 */
async function tells(child: ChildProcess, words: string): Promise<void> {
  for await (const text of child.stdout!) if (String(text).includes(words)) return;
}

test.runIf(process.platform === 'linux').each([50, 150, 250])(
  'stopped after %i ms, while browsers are starting, it leaves nothing',
  async (milliseconds) => {
    const folder = makeWorkspace(page(''));
    const child = program.start(folder, ['render']);
    // The same prefix that `makeScratchFolder` uses; the random rest of the name cannot be known
    // here.
    const scratch = `zeravurarus-${child.pid}-`;
    // Listens before the signal is sent, or a quick exit could be missed.
    const ended = new Promise((resolve) => child.on('exit', resolve));
    await tells(child, 'Prepare');
    await new Promise((resolve) => setTimeout(resolve, milliseconds));
    child.kill();
    // 130 shows that the program caught the SIGTERM and ended by itself; a process killed by a
    // signal reports null.
    expect(await ended).toBe(130);
    await vi.waitFor(() => expect(processesIn(folder, scratch)).toEqual([]));
    expect(readdirSync(tmpdir()).filter((name) => name.startsWith(scratch))).toEqual([]);
  },
);

// SIGKILL cannot be caught, so there is no exit code to expect.
test.runIf(process.platform === 'linux').each([
  ['SIGTERM', 130],
  ['SIGKILL', null],
] as const)('after %s nothing runs on and the earlier film is kept', async (signal, expected) => {
  const folder = makeWorkspace(page('<p style="animation:a 9s infinite">x</p>'), {
    'exports/final.mp4': 'old',
  });
  const child = program.start(folder, ['render', '--output', 'exports/final.mp4'], {
    ZERAVURARUS_PROCESSES: '2',
  });
  const scratch = `zeravurarus-${child.pid}-`;
  const ended = new Promise((resolve) => child.on('exit', resolve));
  await tells(child, 'Render frame');
  // Without this, a search that finds no process at all would let the empty list below pass.
  expect(processesIn(folder, scratch).length).toBeGreaterThan(3);
  // The request carries no cookie with the secret, so the film server must refuse it.
  expect(await askStranger(listeningPorts(child.pid!))).toBe(403);
  child.kill(signal);
  expect(await ended).toBe(expected);
  // After SIGKILL no code of the program runs any more: its helpers have to end without being told
  // to.
  await vi.waitFor(() => expect(processesIn(folder, scratch)).toEqual([]));
  expect(readFileSync(join(folder, 'exports/final.mp4'), 'utf8')).toBe('old');
  // A killed program cannot tidy up; its scratch folder stays until a later run finds that the
  // process id is dead.
  if (signal === 'SIGTERM') {
    expect(readdirSync(join(folder, 'exports'))).toEqual(['final.mp4']);
    expect(readdirSync(tmpdir()).filter((name) => name.startsWith(scratch))).toEqual([]);
  }
});

// A lost browser must cost no frame: 10 s at 30 frames a second are 300. Without the encoder or
// decoder the render ends with 1 and leaves no film, counted as 0 frames.
test.runIf(process.platform === 'linux').each([
  ['a browser', '--remote-debugging-pipe', { code: 0, frames: 300 }],
  ['the encoder', 'libx264', { code: 1, frames: 0 }],
  ['the decoder of a video', 'mpjpeg', { code: 1, frames: 0 }],
])('when %s dies, the film is whole or the render fails', async (_, mark, expected) => {
  const moving =
    '<style>@keyframes a{to{margin-left:48px}}</style><p style="width:9px;background:red;animation:a 10s linear">x</p>';
  const folder = makeWorkspace(page(`${moving}<video muted src="video.mp4"></video>`, 10));
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=64x48:r=30:d=10', join(folder, 'video.mp4'));
  const child = program.start(folder, ['render', '--output', 'film.mp4'], { ZERAVURARUS_PROCESSES: '2' });
  const ended = new Promise((resolve) => child.on('exit', resolve));
  await tells(child, 'Render frame');
  const victim = processesIn(folder, `zeravurarus-${child.pid}-`).find((id) =>
    readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(mark),
  );
  // If no process bears the mark, the number is NaN and `process.kill` throws, so the test cannot
  // pass without a victim.
  process.kill(Number(victim), 'SIGKILL');
  expect(await ended).toBe(expected.code);
  const film = join(folder, 'film.mp4');
  expect(existsSync(film) ? readFilm(film, 64, 48).frames : 0).toBe(expected.frames);
});

test.runIf(process.platform === 'linux')('a browser leaves nothing outside its profile', async () => {
  // As TMPDIR, this empty folder takes the scratch folder and whatever else is put in the
  // temporary place, so leftovers of other programs cannot blur the result.
  const temporary = mkdtempSync(join(tmpdir(), 't-'));
  const ordinary = findBrowsers().find((program) => !/headless/i.test(program));
  const settings = { TMPDIR: temporary, ZERAVURARUS_BROWSER: ordinary };
  expect((await program.run(makeWorkspace(page('', 1)), ['render'], settings)).code).toBe(0);
  expect(readdirSync(temporary)).toEqual([]);
});

test('a page reaches nothing but its workspace', async () => {
  const asked: string[] = [];
  const secret = createServer((incoming, answer) => {
    // Noted before answering, and open to all origins, so that a request shows up here whatever
    // the page may do with the answer.
    asked.push(incoming.url ?? '');
    answer.writeHead(200, { 'Access-Control-Allow-Origin': '*' }).end('secret');
  });
  await new Promise<void>((resolve) => secret.listen(0, '127.0.0.1', resolve));
  const { port } = secret.address() as AddressInfo;
  const outside = `http://127.0.0.1:${port}`;
  const folder = makeWorkspace(
    page(
      `<script>
new Image().src = "${outside}/image"; fetch("${outside}/fetch").catch(() => {}); new WebSocket("ws://127.0.0.1:${port}/socket");
const frame = document.createElement("iframe"); frame.src = "${outside}/frame"; document.body.append(frame);
open("${outside}/window"); alert("stay");
const leave = () => { if (performance.now() > 500) location.href = "${outside}/away"; else requestAnimationFrame(leave); };
leave();
</script>`,
      20,
    ),
  );
  const { code, stderr } = await program.run(folder, ['render'], { ZERAVURARUS_PROCESSES: '1' });
  // The page leaves its address once its clock is past 500 ms, so the render has to fail within
  // the first second of the film, at a time that starts with "0.".
  expect({ code, stderr }).toMatchObject({
    code: 1,
    stderr: expect.stringMatching(/^The page gives no picture at 0\.\d+ s/),
  });
  expect(asked).toEqual([]);
  secret.close();
});

/** The status with which a render's server answers somebody else. */
function askStranger([port]: number[]): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port, path: '/' }, (answer) => resolve(answer.statusCode))
      .on('error', reject)
      .end();
  });
}

/** Ports on which a process listens. */
function listeningPorts(pid: number): number[] {
  // A descriptor that is a socket links to a name like "socket:[12345]"; the number is its inode.
  // Others give undefined.
  const sockets = readdirSync(`/proc/${pid}/fd`).map((name) => {
    try {
      return /socket:\[(\d+)\]/.exec(readlinkSync(`/proc/${pid}/fd/${name}`))?.[1];
    } catch {
      return undefined;
    }
  });
  // Column 3 is the state, where 0A means listening, column 9 the inode, and column 1 the local
  // address in hexadecimal: "0100007F:1F90" gives port 8080. The heading and the empty last line
  // fail the state test.
  return readFileSync('/proc/net/tcp', 'utf8')
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter((columns) => columns[3] === '0A' && sockets.includes(columns[9]))
    .map((columns) => Number.parseInt(columns[1]!.split(':')[1]!, 16));
}
