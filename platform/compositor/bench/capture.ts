/*
 * Compares the compositor's rendering speed with plain capture on two films. The program is built
 * once and both films are prepared beforehand in the same temporary folder; each is then rendered
 * plain, with the normal settings, and plain again. Speeds come from the progress lines of the
 * child process. The folder is removed at the end, also when a render fails.
 */
import { spawn } from 'node:child_process';
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { buildCompositor } from '../build';
import { makeFilmWithClips } from './filmWithClips';

const TEMPLATE = join(import.meta.dirname, '../../../resources/composition-template/index.html');

/** What a plain capture does: one browser, one screenshot after the other. */
const PLAIN = { ZERAVURARUS_ENGINE: 'screenshots', ZERAVURARUS_PROCESSES: '1' };

/** Frames a second of whole renders at 1920×1080, beside plain capture in the same run: speeds differ from machine to machine. */
export async function bench(): Promise<{ name: string; value: string; aim: string }[]> {
  const folder = await mkdtemp(join(tmpdir(), 'bench-capture-'));
  try {
    await buildCompositor(join(folder, 'dist'));
    const program = join(folder, 'dist', 'cli.js');
    const still = join(folder, 'default');
    // Copies the whole folder, so that files beside the page stay within reach of its relative
    // addresses; the page itself is then overwritten in its larger size.
    await cp(dirname(TEMPLATE), still, { recursive: true });
    const page = await readFile(TEMPLATE, 'utf8');
    // The replacements do not disturb each other, since 1920 contains no 720.
    await writeFile(join(still, 'index.html'), page.replaceAll('1280', '1920').replaceAll('720', '1080'));
    const clips = join(folder, 'clips');
    // Five seconds give each of the five clips one second.
    await makeFilmWithClips(clips, 5);

    const results = [];
    for (const [name, workspace] of [
      ['default composition', still],
      ['video, captions and five clips', clips],
    ] as const) {
      // Awaited one by one, as renders running side by side would take computing time from each
      // other.
      const before = await framesPerSecond(program, workspace, PLAIN);
      const ours = await framesPerSecond(program, workspace, {});
      const after = await framesPerSecond(program, workspace, PLAIN);
      const ratio = ours / ((before + after) / 2);
      results.push({
        name: `render, ${name}`,
        value: `${ours.toFixed(1)} frames/s, ${ratio.toFixed(1)} times one-process capture`,
        aim: 'at least 3 times one-process capture on 8 cores',
      });
    }
    return results;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** From the first picture to the finished film; starting the browsers is left out. */
async function framesPerSecond(
  program: string,
  workspace: string,
  settings: Record<string, string>,
): Promise<number> {
  const child = spawn(process.execPath, [program, 'render'], {
    cwd: workspace,
    env: { ...process.env, ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  // Zero means that no progress has been seen yet; performance.now() is above it by then, so the
  // time serves as the mark too.
  let first = 0;
  let frames = 0;
  for await (const line of createInterface(child.stdout)) {
    // A line that does not end in two numbers with a slash between them leaves done undefined and
    // is passed over.
    const [, done, all] = /(\d+)\/(\d+)$/.exec(line) ?? [];
    if (!done || first) continue;
    first = performance.now();
    frames = Number(all) - Number(done);
  }
  // A child killed by a signal ends with null, which counts as a failure too.
  if ((await ended) !== 0) throw new Error('the film could not be rendered');
  // Measured after the child has ended, so the work after the last frame is part of the time.
  return frames / ((performance.now() - first) / 1000);
}
