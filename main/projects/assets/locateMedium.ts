import { stat } from 'node:fs/promises';
import { textOf } from '../../../common/json';
import { resolveInside } from '../../../platform/files';
import { translateMain } from '../../requests';
import { assertSafeProjectId, getProjectDir } from '../record/projectPaths';
import { resolveAssetUrlToPath, splitProjectAddress } from './assetUrls';

/** Those fields of an order, or of its stored arguments, that tell who has named its media. */
export interface MediaOrder {
  projectId?: unknown;
  nodeId?: unknown;
  source?: unknown;
}

/**
 * The file behind the address of a medium that an order sends out. A node, like the call of an agent, can be the work of
 * a stranger: it gets files of its own project alone. Orders without a node come from tool windows, where the user picks
 * any file of his disk.
 */
export async function locateOrderedMedium(address: string, order: MediaOrder): Promise<string> {
  const isOfUser = !textOf(order.nodeId) && order.source !== 'agent';
  return isOfUser ? resolveAssetUrlToPath(address) : locateOwnMedium(address, textOf(order.projectId) ?? '');
}

/** The file behind an address or a path; throws when it belongs to another project, or to none. */
export async function locateOwnMedium(address: string, projectId: string): Promise<string> {
  const parts = splitProjectAddress(address);
  const isOwn = projectId !== '' && (!parts || parts.projectId === projectId);
  const file = isOwn && (await (parts ? resolveAssetUrlToPath(address) : pathInProject(projectId, address)));
  if (!file) throw new Error(translateMain('canvas.mediumOfOthers', { address }));
  return file;
}

async function pathInProject(projectId: string, path: string): Promise<string | undefined> {
  assertSafeProjectId(projectId);
  const file = resolveInside(getProjectDir(projectId), path);
  const found = file && (await stat(file).catch(() => undefined));
  // A pipe would hold up whoever reads it.
  return found && !found.isFile() ? undefined : file;
}
