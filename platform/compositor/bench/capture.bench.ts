/*
 * Measures how fast the compositor renders whole films. It builds the program into a temporary
 * folder, makes films there, renders each in a child process and times it by the progress lines it
 * prints. Two kinds of film are set against plain captures and against x264 alone; a third, longer
 * one gives the time per frame of a page almost at rest. The helper speed leaves the folder of its
 * latest film in a shared variable, so the order of calls matters.
 */
import { execFile, spawn } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import { buildCompositor } from '../build';
import { makeFilmWithClips } from './filmWithClips';

const TEMPLATE = join(import.meta.dirname, '../../../resources/composition-template/index.html');

/** What a plain capture does: one browser, one screenshot after the other. */
const PLAIN = { ZERAVURARUS_ENGINE: 'screenshots', ZERAVURARUS_PROCESSES: '1' };

/** A plain capture takes as long for every frame, so a short film tells its speed. */
const PLAIN_SECONDS = 2;

export interface BenchResult {
  name: string;
  value: string;
  /**
   * A text for the reader: nothing here compares it with the value.
   */
  aim: string;
}

/**
 * Speed of whole renders at 1920×1080, from the first picture to the finished film. Machines differ, so each stands
 * beside a plain capture of the same page in the same run, taken before and after.
 */
export async function bench(): Promise<BenchResult[]> {
  const folder = await mkdtemp(join(tmpdir(), 'bench-capture-'));
  try {
    await buildCompositor(join(folder, 'program'));
    const program = join(folder, 'program', 'dist', 'cli.js');
    let film = '';
    const speed = async (make: MakeFilm, seconds: number, settings = {}): Promise<number> => {
      // A new folder for each call keeps the rendered film apart from those before it.
      film = await mkdtemp(join(folder, 'film-'));
      await make(film, seconds);
      return framesPerSecond(program, film, settings);
    };
    const results: BenchResult[] = [];
    for (const [name, make, seconds] of [
      ['default composition', makeDefaultFilm, 6],
      ['video, captions and five clips', makeFilmWithClips, 10],
    ] as const) {
      const before = await speed(make, PLAIN_SECONDS, PLAIN);
      const ours = await speed(make, seconds);
      // Must run before the next call of speed, which points film at another folder. At 30 frames
      // a second, 6 seconds make 180 frames.
      const share = ours / (await encoderSpeed(join(film, 'film.mp4'), seconds * 30));
      const after = await speed(make, PLAIN_SECONDS, PLAIN);
      // The mean evens out a machine that slows down during the run: 10 before and 8 after make 9,
      // so 36 frames a second count as 4.0 times.
      const ratio = ours / ((before + after) / 2);
      results.push({
        name: `render: ${name}`,
        value: `${ours.toFixed(0)} frames/s, ${ratio.toFixed(1)} times one-process capture, ${share.toFixed(2)} of x264 alone`,
        aim: 'at least 3 times on 8 cores, a quarter of x264',
      });
    }
    // Frames a second turn into milliseconds a frame below: 500 would be shown as 2.0.
    const still = await speed(makeDefaultFilm, 30);
    results.push({
      name: 'render: half a minute almost at rest',
      value: `${(1000 / still).toFixed(1)} ms a frame`,
      aim: 'next to nothing',
    });
    return results;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

type MakeFilm = (folder: string, seconds: number) => Promise<void>;

async function makeDefaultFilm(folder: string, seconds: number): Promise<void> {
  const page = await readFile(TEMPLATE, 'utf8');
  const sized = page.replaceAll('1280', '1920').replaceAll('720', '1080');
  await mkdir(folder, { recursive: true });
  // Only the exact text data-duration="6" is replaced, so a template with another length would
  // keep it.
  await writeFile(
    join(folder, 'index.html'),
    sized.replaceAll('data-duration="6"', `data-duration="${seconds}"`),
  );
}

async function framesPerSecond(program: string, workspace: string, settings: object): Promise<number> {
  // The settings are spread after the inherited environment and so win over it. Errors of the
  // child go straight to the terminal, while its output is read here.
  const child = spawn(process.execPath, [program, 'render', '--output', 'film.mp4'], {
    cwd: workspace,
    env: { ...process.env, ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Listens before the output is read, as the close event could otherwise pass during the loop and
  // the wait would never end.
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  let first = 0;
  let frames = 0;
  for await (const line of createInterface(child.stdout)) {
    const [, done, all] = /(\d+)\/(\d+)$/.exec(line) ?? [];
    // Later lines are ignored but still read, since a full pipe would stall the child.
    if (!done || first) continue;
    first = performance.now();
    // The clock starts at this line, so frames already done do not count: 3/180 leaves 177.
    frames = Number(all) - Number(done);
  }
  if ((await ended) !== 0) throw new Error('the film could not be rendered');
  return frames / ((performance.now() - first) / 1000);
}

/** How quickly the encoder alone writes a film anew. */
async function encoderSpeed(film: string, frames: number): Promise<number> {
  const start = performance.now();
  // The film is decoded and encoded without sound, and the null output discards the result, so
  // writing a file costs nothing here.
  const again = ['-i', film, '-an', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20'];
  await promisify(execFile)('ffmpeg', ['-v', 'error', ...again, '-f', 'null', '-']);
  return frames / ((performance.now() - start) / 1000);
}
