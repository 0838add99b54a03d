import { join } from 'node:path';
import { isPlainObject, tryParseJson } from '../../common/json';
import type { ProjectRecord } from '../../common/project';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../platform/files';
import { getAppDir } from '../folders';

/** With the program's data: what a project says of itself can be the word of a stranger. */
const approvalsFile = () => join(getAppDir(), 'auto-approve.json');

/** The user has told a project to answer the questions of its agents by itself, or no longer to. */
export async function noteAutoApproval(projectId: string, approves: boolean): Promise<void> {
  await withKeyedLock(approvalsFile(), async () => {
    // Before the first list nobody knows which of the others the user has told so.
    const known = await readApproving();
    if (!known || known.has(projectId) === approves) return;
    if (approves) known.add(projectId);
    else known.delete(projectId);
    await writeApproving(known);
  });
}

/**
 * Those of the projects that would approve by themselves although nobody has told them so here: they come from somewhere
 * else. When this is asked for the first time, all are the user's own.
 */
export function findForeignApprovals(projects: readonly ProjectRecord[]): Promise<ProjectRecord[]> {
  const approving = projects.filter(({ autoApprove }) => autoApprove === true);
  return withKeyedLock(approvalsFile(), async () => {
    const known = await readApproving();
    if (known) return approving.filter(({ id }) => !known.has(id));
    await writeApproving(new Set(approving.map(({ id }) => id)));
    return [];
  });
}

/**
 * The records as they count here: only those approve by themselves whose user has said so, whatever stands in a file that
 * may not even be ours to change. Any doubt means no.
 */
export async function withOwnApprovals(projects: readonly ProjectRecord[]): Promise<ProjectRecord[]> {
  if (!projects.some(({ autoApprove }) => autoApprove)) return [...projects];
  const known = await readApproving().catch(() => new Set<string>());
  return projects.map((project) => {
    if (!project.autoApprove || !known || known.has(project.id)) return project;
    const { autoApprove: _, ...asking } = project;
    return asking;
  });
}

async function readApproving(): Promise<Set<string> | undefined> {
  const text = await readTextIfThere(approvalsFile());
  if (text === undefined) return undefined;
  const stored = tryParseJson(text);
  const ids = isPlainObject(stored) && Array.isArray(stored.projects) ? stored.projects : [];
  return new Set(ids.filter((id) => typeof id === 'string'));
}

const writeApproving = (ids: ReadonlySet<string>) => writeJsonAtomic(approvalsFile(), { projects: [...ids] });
