import { createHash, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { CanvasShareProgress, CanvasShareRequest } from '../../bridge';
import { findMediaAddresses, readOpenCanvas, replaceMediaAddresses } from '../../common/canvas';
import { messageOf } from '../../common/errors';
import { readTextIfThere } from '../../platform/files';
import { OssService, supabaseAuthService } from '../account';
import { locateCanvas, locateOwnMedium } from '../projects';
import { hostedFailure } from '../remote';
import { SHARES_TABLE } from './CanvasShareService';

/** Of a medium that is shared or shown from a share. */
export const SHARED_MEDIUM_MAX_BYTES = 100 * 1024 * 1024;

/**
 * Copies a stored canvas with all its media into the cloud storage and hands it in for review. Answers the id of the
 * share. What was uploaded before a failure stays there, seen by nobody.
 */
export async function submitCanvasShare(
  request: CanvasShareRequest,
  onProgress: (progress: CanvasShareProgress) => void,
  storage = new OssService(),
): Promise<string> {
  const { loggedIn, user } = await supabaseAuthService.getCurrentSession();
  if (!loggedIn || !user) throw new Error('Sign in to share canvas');
  // Any other text would be a path on this computer.
  if (!/^(asset|projectfile):\/\//.test(request.coverAssetUrl)) {
    throw new Error('The cover must be a file of a project');
  }
  const shareId = randomUUID();
  const folder = `tessaloom/canvas-templates/${shareId}`;

  onProgress({ phase: 'scanning', current: 0, total: 1 });
  const canvas = await locateCanvas(request.projectId, request.episodeId);
  const text = await readTextIfThere(canvas.absolutePath);
  const nodeCount = text ? readOpenCanvas(text).nodes.length : 0;
  if (!text || nodeCount === 0) throw new Error('Canvas is empty');
  // It can come from a stranger: what it names elsewhere on this computer stays there.
  const locate = (address: string) => locateOwnMedium(address, request.projectId);
  const cover = await locate(request.coverAssetUrl);

  const addresses = findMediaAddresses(text, 'asset');
  const uploaded = new Map<string, string>();
  for (const [index, address] of addresses.entries()) {
    onProgress({ shareId, phase: 'uploading_assets', current: index + 1, total: addresses.length });
    try {
      uploaded.set(address, `oss://${await uploadMedium(storage, await locate(address), folder)}`);
    } catch (error) {
      throw new Error(`Failed to upload ${address}: ${messageOf(error)}`, { cause: error });
    }
  }

  onProgress({ shareId, phase: 'uploading_cover', current: 0, total: 1 });
  const coverKey = `${folder}/cover${extname(cover).toLowerCase()}`;
  await storage.putObject(cover, coverKey);

  onProgress({ shareId, phase: 'uploading_canvas', current: 0, total: 1 });
  const canvasKey = `${folder}/canvas.json`;
  await uploadText(storage, replaceMediaAddresses(text, 'asset', uploaded), canvasKey);

  onProgress({ shareId, phase: 'submitting', current: 0, total: 1 });
  const { error } = await supabaseAuthService.getClient().insert(SHARES_TABLE, {
    id: shareId,
    user_id: user.id,
    project_id: request.projectId,
    title: request.title.trim(),
    category_id: request.categoryId,
    cover_oss_key: coverKey,
    cover_media_type: request.coverMediaType,
    canvas_oss_key: canvasKey,
    node_count: nodeCount,
    asset_count: addresses.length,
    author_display_name: user.name || user.email || '',
    review_status: 'pending',
  });
  if (error) throw hostedFailure(error);
  onProgress({ shareId, phase: 'done', current: 1, total: 1 });
  return shareId;
}

/** Named after its content, so that the same file under two addresses is kept once. Answers the key. */
async function uploadMedium(storage: OssService, file: string, folder: string): Promise<string> {
  const { size } = await stat(file);
  if (size > SHARED_MEDIUM_MAX_BYTES) throw new Error(`Asset too large (${size} bytes)`);
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  const key = `${folder}/assets/${hash.digest('hex').slice(0, 16)}${extname(file).toLowerCase()}`;
  await storage.putObject(file, key);
  return key;
}

async function uploadText(storage: OssService, text: string, key: string): Promise<void> {
  const file = join(tmpdir(), `canvas-share-${randomUUID()}.json`);
  try {
    await writeFile(file, text, { mode: 0o600 });
    await storage.putObject(file, key);
  } finally {
    await rm(file, { force: true });
  }
}
