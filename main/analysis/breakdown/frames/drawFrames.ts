import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { sampledTime } from '../../../../common/analysis';
import { VUDEZI_FRAME_JPEG_QUALITY } from '../../../../common/breakdown';
import { makeFolder } from '../../../../platform/files';
import { runFfmpeg, stillColours } from '../../../media';

export interface VudeziFrame {
  path: string;
  /** Seconds from the start of the film. */
  time: number;
}

/** Pictures of a film at equal distances, as ffmpeg is told to draw them. Each has a name of its own. */
export interface FrameDrawing {
  filter: string;
  output: string[];
  /** What was drawn. */
  read(): Promise<VudeziFrame[]>;
}

const HOOK_SEC = 10;
const HOOK_FRAMES_A_SECOND = 2;

/** `interval` are the seconds between two frames of the film. The folder is made here. */
export async function planFrames(
  film: string,
  folder: string,
  interval: number,
  name = 'frame',
): Promise<FrameDrawing> {
  await makeFolder(folder);
  const file = join(folder, `${name}_%04d.jpg`);
  const quality = ['-q:v', String(VUDEZI_FRAME_JPEG_QUALITY)];
  return {
    filter: [`fps=1/${interval}`, ...(await stillColours(film, file))].join(','),
    output: [...quality, '-f', 'image2', file],
    async read() {
      const names = (await readdir(folder)).sort();
      return names.map((file, index) => ({
        path: join(folder, file),
        time: sampledTime(index, { start: 0, rate: 1 / interval }),
      }));
    },
  };
}

/** All in one pass: to seek every frame takes many times as long. */
export async function drawFrames(
  video: string,
  { filter, output, read }: FrameDrawing,
  { seconds, signal }: { seconds: number; signal?: AbortSignal },
): Promise<VudeziFrame[]> {
  const film = ['-t', String(seconds), '-i', video, '-an', '-sn'];
  // Only for an ffmpeg that hangs: the film may be one from a phone, and the machine a small one.
  const timeoutMs = Math.ceil(Math.max(300, seconds * 30) * 1000);
  await runFfmpeg([...film, '-filter:v', filter, ...output], { timeoutMs, signal });
  return read();
}

/** Pictures of the first seconds, close to each other: they decide whether somebody goes on watching. */
export async function drawHookFrames(
  video: string,
  folder: string,
  { seconds, signal }: { seconds: number; signal?: AbortSignal },
): Promise<string[]> {
  const drawing = await planFrames(video, folder, 1 / HOOK_FRAMES_A_SECOND, 'hook');
  const frames = await drawFrames(video, drawing, { seconds: Math.min(HOOK_SEC, seconds), signal });
  return frames.map(({ path }) => path);
}
