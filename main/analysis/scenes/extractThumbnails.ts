import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type KeyframeThumbnail, sampledTime } from '../../../common/analysis';
import { makeFolder } from '../../../platform/files';
import { runFfmpeg, stillColours } from '../../media';

/** Each starts a program of its own, which first looks for its place in the film. */
const DRAWN_AT_ONCE = 4;
const THUMBNAIL = 'thumb_%04d.jpg';

/** Small pictures of each scene, spread over it: two a second at most. */
export async function extractThumbnailsToDisk(
  video: string,
  scenes: readonly { start: number; end: number }[],
  folder: string,
  { mostPerScene = 10, signal }: { mostPerScene?: number; signal?: AbortSignal } = {},
): Promise<KeyframeThumbnail[]> {
  const thumbnails: KeyframeThumbnail[][] = [];
  const colours = await stillColours(video, THUMBNAIL);
  // All take the next scene from one list.
  const waiting = scenes.entries();
  const drawNext = async () => {
    for (const [index, { start, end }] of waiting) {
      const pictures = await drawScene(video, { start, end, index }, folder, {
        mostPerScene,
        colours,
        signal,
      });
      thumbnails[index] = pictures;
    }
  };
  await Promise.all(Array.from({ length: DRAWN_AT_ONCE }, drawNext));
  return thumbnails.flat();
}

async function drawScene(
  video: string,
  { start, end, index: segmentIndex }: { start: number; end: number; index: number },
  folder: string,
  { mostPerScene, colours, signal }: { mostPerScene: number; colours: string[]; signal?: AbortSignal },
): Promise<KeyframeThumbnail[]> {
  const length = end - start;
  // As exact as the filter takes it, or the times drift away from the pictures.
  const rate = Number(Math.min(2, Math.max(1, mostPerScene) / Math.max(length, 1)).toFixed(3));
  const sceneFolder = join(folder, `seg_${String(segmentIndex).padStart(3, '0')}`);
  await makeFolder(sceneFolder);
  const stretch = ['-ss', String(start), '-t', String(length), '-i', video];
  const pictures = ['-vf', [`fps=${rate}`, 'scale=240:-1', ...colours].join(','), '-q:v', '5'];
  const output = ['-frames:v', String(mostPerScene), '-f', 'image2', join(sceneFolder, THUMBNAIL)];
  await runFfmpeg([...stretch, ...pictures, ...output], {
    // Only for an ffmpeg that hangs.
    timeoutMs: Math.ceil(Math.max(150, length * 50) * 1000),
    signal,
  });
  return (await readdir(sceneFolder)).sort().map((name, index) => ({
    segmentIndex,
    time: sampledTime(index, { start, rate }),
    filePath: join(sceneFolder, name),
  }));
}
