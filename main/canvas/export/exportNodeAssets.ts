import { createWriteStream } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { finished, pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import type { AssetExport, AssetExportProgress, AssetExportRequest } from '../../../bridge';
import { putInPlace } from '../../../platform/files';
import { locateOwnMedium, trueNameOf } from '../../projects';
import { freePath, planAssetExport, toFileName } from './planAssetExport';

type Report = (progress: AssetExportProgress) => void;

/**
 * Writes all files that the nodes name into one archive, in place of an earlier one of the same project. It streams
 * past memory, and appears only once it is complete.
 */
export async function exportNodeAssets(
  request: AssetExportRequest,
  onProgress: Report,
): Promise<AssetExport> {
  onProgress({ phase: 'preparing', current: 0, total: 0 });
  const assets = planAssetExport(request.nodes, request.ungroupedFolderName);
  if (assets.length === 0) throw new Error('NO_ASSETS');

  const zipPath = join(request.outputDirectory, `${toFileName(request.projectTitle)}_assets.zip`);
  const taken = new Set(assets.map((asset) => asset.zipPath.toLowerCase()));
  let exportedCount = 0;
  await putInPlace(zipPath, (temporary) =>
    writeArchive(temporary, async (add) => {
      for (const [index, { assetUrl, zipPath: fileName }] of assets.entries()) {
        onProgress({ phase: 'copying', current: index + 1, total: assets.length, fileName });
        const file = await openAsset(assetUrl, request.projectId);
        if (!file) continue;
        const ending = extname(file.trueName);
        const isRight = ending === extname(file.path);
        await add(file.handle, isRight ? fileName : freePath(withoutEnding(fileName), ending, taken));
        exportedCount++;
      }
      if (exportedCount === 0) throw new Error('NO_EXPORTABLE_ASSETS');
    }),
  );
  const done = { zipPath, exportedCount, skippedCount: assets.length - exportedCount };
  onProgress({ phase: 'done', current: assets.length, total: assets.length, ...done });
  return done;
}

/** Nothing for a file that is gone or of another project: a canvas can come from whoever gets the archive. */
async function openAsset(assetUrl: string, projectId: string) {
  try {
    const path = await locateOwnMedium(assetUrl, projectId);
    return { path, trueName: await trueNameOf(path), handle: await open(path) };
  } catch (error) {
    console.warn('[canvas-export] Left out:', assetUrl, error);
    return undefined;
  }
}

const withoutEnding = (path: string) => path.slice(0, path.length - extname(path).length);

async function writeArchive(
  path: string,
  fill: (add: (file: FileHandle, name: string) => Promise<void>) => Promise<void>,
): Promise<void> {
  const zip = new ZipFile();
  const output = zip.outputStream as NodeJS.ReadableStream & { destroy(reason: unknown): void };
  const written = pipeline(output, createWriteStream(path));
  // A full disk shows here, while a file is still waiting to be read.
  written.catch(() => undefined);
  try {
    await fill(async (file, name) => {
      const { mtime } = await file.stat();
      const content = file.createReadStream({ highWaterMark: 2 ** 20 });
      // Pictures, films and sounds are packed already.
      zip.addReadStream(content, name, { compress: false, mtime });
      try {
        await Promise.race([finished(content), written]);
      } finally {
        content.destroy();
      }
    });
    zip.end();
    await written;
  } catch (error) {
    output.destroy(error);
    await written.catch(() => undefined);
    throw error;
  }
}
