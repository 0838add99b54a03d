import {
  addressOf,
  type Canvas,
  isAiNodeType,
  nodeHasResult,
  type RetouchedMedia,
} from '../../common/canvas';
import { isPlainObject, textOf } from '../../common/json';
import { mapInPieces } from '../../common/lists';
import { fingerprintOf } from '../../platform/files';
import { resolveAssetUrlToPath } from '../projects';
import { taskQueueService } from '../tasks';

/**
 * What finished media were made from and others have changed since, outside the program as well. Of a medium whose job nobody
 * knows, or that was ordered before jobs kept the fingerprints of their files, nothing is told.
 */
export async function findRetouched({ nodes }: Canvas): Promise<RetouchedMedia> {
  const found = await mapInPieces(nodes, async ({ type, data }) => {
    const { madeFrom, madeBy } = data;
    const pictures = isPlainObject(madeFrom) && Array.isArray(madeFrom.pictures) ? madeFrom.pictures : [];
    if (!isAiNodeType(type) || !nodeHasResult(type, data) || pictures.length === 0) return [];
    const job = textOf(madeBy);
    const versions = job && taskQueueService.getTaskById(job)?.args.mediaVersions;
    if (!Array.isArray(versions)) return [];
    const urls = pictures.map((picture) => addressOf(String(picture)));
    const prints = await Promise.all(urls.map(readPrint));
    const changed = urls.filter((_, at) => prints[at] && !versions.includes(prints[at]));
    return changed.length > 0 ? [[job, changed] as const] : [];
  });
  return Object.fromEntries(found.flat());
}

/** Nothing for what is gone, or lies elsewhere. */
const readPrint = async (address: string) => {
  try {
    return await fingerprintOf(await resolveAssetUrlToPath(address));
  } catch {
    return undefined;
  }
};
