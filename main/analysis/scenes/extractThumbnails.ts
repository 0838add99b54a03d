import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { KeyframeThumbnail } from '../../../common/analysis';
import { runFfmpeg } from '../../media';

/** Small pictures of each scene, spread over it: two a second at most. */
export async function extractThumbnailsToDisk(
  video: string,
  scenes: readonly { start: number; end: number }[],
  folder: string,
  mostPerScene = 10,
): Promise<KeyframeThumbnail[]> {
  const thumbnails: KeyframeThumbnail[] = [];
  for (const [segmentIndex, { start, end }] of scenes.entries()) {
    const length = end - start;
    const rate = Math.min(2, Math.max(1, mostPerScene) / Math.max(length, 1));
    const sceneFolder = join(folder, `seg_${String(segmentIndex).padStart(3, '0')}`);
    await mkdir(sceneFolder, { recursive: true });
    const stretch = ['-ss', String(start), '-t', String(length), '-i', video];
    const pictures = ['-vf', `fps=${rate.toFixed(3)},scale=240:-1`, '-q:v', '5'];
    const output = ['-frames:v', String(mostPerScene), '-f', 'image2', join(sceneFolder, 'thumb_%04d.jpg')];
    await runFfmpeg([...stretch, ...pictures, ...output], {
      timeoutMs: Math.ceil(Math.max(15, length * 5) * 1000),
    });
    for (const [index, name] of (await readdir(sceneFolder)).sort().entries()) {
      thumbnails.push({ segmentIndex, time: start + index / rate, filePath: join(sceneFolder, name) });
    }
  }
  return thumbnails;
}
