/*
 * Runs the built command line as a child process for tests, lays out throwaway folders for it, and
 * decodes finished films through ffmpeg so that samples and pixels can be compared. `start` hands
 * the running child to its caller, while `run` builds on it and waits for the end. The build must
 * be there first, because its folder is read from the environment whenever a child starts.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { builtCompositor } from './buildOnce';

/** The built program, run as its callers run it. */
export const program = {
  start(folder: string, args: string[], env: NodeJS.ProcessEnv = {}): ChildProcess {
    return spawn(process.execPath, [join(builtCompositor(), 'dist/cli.js'), ...args], {
      cwd: folder,
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
  },

  async run(folder: string, args: string[], env?: NodeJS.ProcessEnv) {
    const child = program.start(folder, args, env);
    const output = { stdout: '', stderr: '' };
    for (const name of ['stdout', 'stderr'] as const) {
      child[name]?.setEncoding('utf8').on('data', (text) => {
        output[name] += text;
      });
    }
    // "close" comes after both pipes have ended, so no output is missing; "exit" could come
    // earlier. The code is null when a signal ended the child.
    const code = await new Promise<number | null>((resolve) => child.on('close', resolve));
    return { code, ...output };
  },
};

export function makeWorkspace(page: string, files: Record<string, string> = {}): string {
  const folder = mkdtempSync(join(tmpdir(), 'film-'));
  // The page is spread last and so wins over an `index.html` among `files`.
  for (const [name, content] of Object.entries({ ...files, 'index.html': page })) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  return folder;
}

export function ffmpeg(...args: string[]): Buffer {
  // Raw frames and samples far exceed Node's default limit, beyond which the call would throw.
  return execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 1e9 });
}

/** The samples of a film's left channel, 48,000 a second. */
export function readSound(file: string): Float32Array {
  const bytes = ffmpeg('-i', file, '-af', 'pan=mono|c0=c0', '-f', 'f32le', 'pipe:1');
  return new Float32Array(bytes.buffer, bytes.byteOffset, bytes.length / 4);
}

/** Reads pixels of a film: `[red, green, blue]` at a frame. */
export function readFilm(file: string, width: number, height: number) {
  const bytes = ffmpeg('-i', file, '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1');
  const size = width * height * 3;
  return {
    frames: bytes.length / size,
    pixel(frame: number, x: number, y: number): number[] {
      // In a film 4 wide and 2 high a frame takes 24 bytes, so frame 1, x 2, y 1 starts at 24 + (4
      // + 2) * 3 = 42.
      const start = frame * size + (y * width + x) * 3;
      return [...bytes.subarray(start, start + 3)];
    },
  };
}
