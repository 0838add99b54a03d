import { stat } from 'node:fs/promises';
import { assetTypeOfFile, COVER_PATH, isProjectSlug, roundThumbnailWidth } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { decodeAddress } from '../../../common/paths';
import { type SchemeAnswer, type SchemeRequest, schemes } from '../../../platform/desktop';
import { createLocalFileResponse, resolveInside } from '../../../platform/files';
import { getProjectDir } from '../record/projectPaths';
import { resolveAssetUrlToPath, splitProjectAddress } from './assetUrls';
import { findCover } from './findCover';
import { readThumbnail } from './thumbnails';

/** `asset://`: the media of a project. */
export function registerAssetProtocol(): void {
  schemes.handle('asset', answerAsset);
}

/** `projectfile://`: any other file of a project. */
export function registerProjectFileProtocol(): void {
  schemes.handle('projectfile', answerProjectFile);
}

async function answerAsset(request: SchemeRequest): Promise<SchemeAnswer> {
  try {
    const file = await resolveAssetUrlToPath(request.url);
    return await answerFile(request, splitProjectAddress(request.url)?.projectId ?? '', file);
  } catch (error) {
    return failure('asset', error, 'Failed to load asset');
  }
}

async function answerProjectFile(request: SchemeRequest): Promise<SchemeAnswer> {
  try {
    const { projectId = '', path = '' } = splitProjectAddress(request.url) ?? {};
    const filePath = decodeAddress(path);
    if (!projectId || !filePath) return { status: 400, body: 'Invalid URL' };
    if (filePath === COVER_PATH && isProjectSlug(projectId)) return await answerCover(request, projectId);
    const file = isProjectSlug(projectId) && resolveInside(getProjectDir(projectId), filePath);
    if (!file) return { status: 403, body: 'Forbidden' };
    if (!(await stat(file)).isFile()) return { status: 404, body: 'File not found' };
    return await answerFile(request, projectId, file);
  } catch (error) {
    return failure('projectfile', error, 'Failed to load file');
  }
}

/** The file itself, or a small picture of it when the address asks for a width: "a.png?width=320". */
async function answerFile(request: SchemeRequest, projectId: string, file: string): Promise<SchemeAnswer> {
  const width = roundThumbnailWidth(Number(new URLSearchParams(request.url.split('?')[1]).get('width')));
  if (!width) return createLocalFileResponse(request, file);
  const thumbnail = await thumbnailOrNothing(request, projectId, file, width);
  // Whoever waits for a picture would read a whole film in vain, and a drawing without an end would freeze the page.
  if (!thumbnail && (assetTypeOfFile(file) === 'video' || /\.svg$/i.test(file))) return { status: 204 };
  if (!thumbnail) return createLocalFileResponse(request, file);
  return { status: 200, headers: { 'Content-Type': 'image/webp' }, body: thumbnail };
}

/** Pictures of a kind that only the browser reads are shown in full. */
async function thumbnailOrNothing(request: SchemeRequest, projectId: string, file: string, width: number) {
  try {
    return await readThumbnail(projectId, file, width, request.signal);
  } catch (error) {
    if (!request.signal.aborted) console.warn(`[thumbnails] ${file}: ${messageOf(error)}`);
    return undefined;
  }
}

async function answerCover(request: SchemeRequest, projectId: string): Promise<SchemeAnswer> {
  const file = await findCover(projectId);
  // No failure: most projects begin without a picture.
  return file ? answerFile(request, projectId, file) : { status: 204 };
}

function failure(scheme: string, error: unknown, fallback: string): SchemeAnswer {
  console.error(`[${scheme}://] ERROR`, error);
  return { status: 500, body: messageOf(error, fallback) };
}
