import { join, relative } from 'node:path';
import { z } from 'zod';
import { tryParseJson } from '../../../common/json';
import { toSlashes } from '../../../common/paths';
import { fingerprintOf, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { getProjectDir } from '../record/projectPaths';
import { readInWorkspace } from '../record/readInWorkspace';

/** What agents have cut and drawn out of the user's files: by path in the project, with what the file held then. */
const FILE = '.agent-files.json';
const schema = z.record(z.string(), z.string());

async function read(projectId: string): Promise<Record<string, string>> {
  const text = await readInWorkspace(getProjectDir(projectId), FILE);
  return schema.safeParse(tryParseJson(text ?? '')).data ?? {};
}

/**
 * Notes a file that an agent has written: else it would pass for an upload of the user's. Never fails, since the file is there.
 */
export async function noteAgentFile(projectId: string, file: string): Promise<void> {
  const folder = getProjectDir(projectId);
  const path = toSlashes(relative(folder, file));
  await withKeyedLock(`${folder}/${FILE}`, async () => {
    const known = await read(projectId);
    known[path] = await fingerprintOf(file);
    await writeJsonAtomic(join(folder, FILE), known);
  }).catch((error) => console.warn('[assets] A file of an agent was not noted:', error));
}

/** Tells which files agents have written. One that the user has replaced since is his. */
export async function findAgentFiles(projectId: string): Promise<(absolutePath: string) => Promise<boolean>> {
  const folder = getProjectDir(projectId);
  const known = await read(projectId).catch(() => ({}));
  const noted = new Map(Object.entries(known).map(([path, held]) => [join(folder, path), held]));
  return async (path) => {
    const held = noted.get(path);
    return held !== undefined && held === (await fingerprintOf(path).catch(() => undefined));
  };
}
