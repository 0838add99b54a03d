import { stat } from 'node:fs/promises';
import { isProjectSlug } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { type SchemeAnswer, type SchemeRequest, schemes } from '../../../platform/desktop';
import { createLocalFileResponse, resolveInside } from '../../../platform/files';
import { getProjectDir } from '../record/projectPaths';
import { resolveAssetUrlToPath, splitProjectAddress } from './assetUrls';

/** `asset://`: the media of a project. */
export function registerAssetProtocol(): void {
  schemes.handle('asset', answerAsset);
}

/** `projectfile://`: any other file of a project. */
export function registerProjectFileProtocol(): void {
  schemes.handle('projectfile', answerProjectFile);
}

async function answerAsset({ url, headers }: SchemeRequest): Promise<SchemeAnswer> {
  try {
    return await createLocalFileResponse({ headers }, await resolveAssetUrlToPath(url));
  } catch (error) {
    return failure('asset', error, 'Failed to load asset');
  }
}

async function answerProjectFile({ url, headers }: SchemeRequest): Promise<SchemeAnswer> {
  try {
    const { projectId = '', path = '' } = splitProjectAddress(url) ?? {};
    const filePath = decodeURIComponent(path);
    if (!projectId || !filePath) return { status: 400, body: 'Invalid URL' };
    const file = isProjectSlug(projectId) && resolveInside(getProjectDir(projectId), filePath);
    if (!file) return { status: 403, body: 'Forbidden' };
    if (!(await stat(file)).isFile()) return { status: 404, body: 'File not found' };
    return await createLocalFileResponse({ headers }, file);
  } catch (error) {
    return failure('projectfile', error, 'Failed to load file');
  }
}

function failure(scheme: string, error: unknown, fallback: string): SchemeAnswer {
  console.error(`[${scheme}://] ERROR`, error);
  return { status: 500, body: messageOf(error, fallback) };
}
