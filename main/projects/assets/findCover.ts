import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type AssetType, assetTypeOfFile } from '../../../common/assets';
import { fileSizeOrZero, resolveInside } from '../../../platform/files';
import { getProjectDir } from '../record/projectPaths';
import { listProjectAssets } from './assetFiles';

/** What stands for a project: its newest picture, without one its film; nothing while it has neither. */
export async function findCover(projectId: string): Promise<string | undefined> {
  const newest = async (type: AssetType) => (await listProjectAssets({ projectId, type }))[0]?.path;
  return (await newest('image')) ?? (await findExport(getProjectDir(projectId))) ?? (await newest('video'));
}

async function findExport(folder: string): Promise<string | undefined> {
  const names = await readdir(join(folder, 'exports')).catch(() => []);
  const film = names.find((name) => name.startsWith('final.') && assetTypeOfFile(name) === 'video');
  const file = film && resolveInside(folder, join('exports', film));
  // A still of a pipe, which somebody may have packed, would never come, nor that of any other film.
  return file && (await fileSizeOrZero(file)) > 0 ? file : undefined;
}
