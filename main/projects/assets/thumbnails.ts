import { createHash } from 'node:crypto';
import { readdir, readFile, rm, stat, utimes } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { type AssetType, assetTypeOfFile } from '../../../common/assets';
import { toSlashes } from '../../../common/paths';
import { readRegularFile, resolveInside, withKeyedLock, writeFileAtomic } from '../../../platform/files';
import { inScratchFolder } from '../../folders';
import { FfmpegService, isDrawing, withoutDrawing } from '../../media';
import { getProjectDir, resolveInWorkspace } from '../record/projectPaths';

/** Hidden in the project, and never reported as a change of it. */
const THUMBNAILS_FOLDER = '.thumbnails';

/** The first frame is often black. */
const STILL_AT_SECONDS = 1;
/** Stills and drawings take a process each, and a page of them asks for dozens at once. */
const PROCESSES_AT_ONCE = 3;

const ffmpeg = new FfmpegService();

/**
 * A small copy of a picture, or a still of a film, as WebP. It is kept in the project until the file changes.
 * Nothing for files that are neither; fails for damaged ones.
 */
export async function readThumbnail(
  projectId: string,
  file: string,
  width: number,
  signal?: AbortSignal,
): Promise<Buffer | undefined> {
  const type = assetTypeOfFile(file);
  if (type !== 'image' && type !== 'video') return undefined;
  const kept = join(thumbnailsFolder(projectId), `${nameFor(projectId, file)}-${width}.webp`);
  return withKeyedLock(kept, async () => {
    // The copy carries the time of its original: another file in its place may well be older.
    const { mtime } = await stat(file);
    const known = await stat(kept).catch(() => undefined);
    if (known && Math.abs(known.mtimeMs - mtime.getTime()) < 2) return readRegularFile(kept);
    const made = await makeThumbnail(file, type, width, signal);
    // On a disk that is full or read-only the picture shows all the same.
    await writeFileAtomic(kept, made)
      .then(() => utimes(kept, mtime, mtime))
      .catch(() => undefined);
    return made;
  });
}

/** What was made from a file that is being deleted. */
export async function deleteThumbnails(projectId: string, file: string): Promise<void> {
  const folder = resolveInside(getProjectDir(projectId), THUMBNAILS_FOLDER);
  // Where a link leads out of the project, nothing is ours.
  if (!folder) return;
  const start = `${nameFor(projectId, file)}-`;
  const names = await readdir(folder).catch(() => []);
  const own = names.filter((name) => name.startsWith(start));
  await Promise.all(own.map((name) => rm(join(folder, name), { force: true })));
}

function thumbnailsFolder(projectId: string): string {
  return resolveInWorkspace(getProjectDir(projectId), THUMBNAILS_FOLDER);
}

function nameFor(projectId: string, file: string): string {
  const inProject = toSlashes(relative(getProjectDir(projectId), file));
  return createHash('sha256').update(inProject).digest('hex').slice(0, 24);
}

async function makeThumbnail(file: string, type: AssetType, width: number, signal?: AbortSignal) {
  // Its window may have scrolled on meanwhile.
  signal?.throwIfAborted();
  // Large, and nothing that a start should wait for.
  const { default: sharp } = await import('sharp');
  // The library keeps files open that it reads itself, and Windows lets nobody replace or delete one that is.
  const picture = type === 'video' ? await takeStill(file, signal) : await readRegularFile(file);
  const drawn = isDrawing(picture) ? await inTurn(() => withoutDrawing(picture, { width, signal })) : picture;
  return sharp(drawn, { failOn: 'none' })
    .rotate()
    .resize({ width, withoutEnlargement: true })
    .webp({ quality: 80 })
    .toBuffer();
}

function takeStill(film: string, signal?: AbortSignal): Promise<Buffer> {
  return inTurn(async () => {
    signal?.throwIfAborted();
    return inScratchFolder('still-', async (folder) => {
      const still = join(folder, 'still.png');
      const turned = await ffmpeg.getVideoRotation(film);
      // A film may be shorter than that.
      await ffmpeg
        .extractFrame(film, STILL_AT_SECONDS, still, turned)
        .catch(() => ffmpeg.extractFrame(film, 0, still, turned));
      return readFile(still);
    });
  });
}

let underWay = 0;
const waiting: (() => void)[] = [];

async function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  if (underWay >= PROCESSES_AT_ONCE) await new Promise<void>((begin) => waiting.push(begin));
  else underWay += 1;
  try {
    return await work();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else underWay -= 1;
  }
}
