import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type CanvasNode,
  isAiNodeType,
  nodeHasResult,
  nodeResult,
  parseCanvasDocument,
  readOpenCanvas,
  readSources,
} from '../../common/canvas';
import { generationKindOf } from '../../common/generation';
import { isPlainObject } from '../../common/json';
import { groupBy } from '../../common/lists';
import { belongsTo } from '../../common/project';
import type { BackgroundTask } from '../../common/tasks';
import { readTextIfThere, writeJsonAtomic } from '../../platform/files';
import { getProjectDir } from '../projects';
import { taskQueueService } from '../tasks';

const kept = new Set<string>();

/**
 * Earlier versions did not write down what a medium was made from, so that nobody sees when that changes. Before the first
 * change such media get what their nodes say now. Only those that a job has made: the user's own, and sounds of the library,
 * are never out of date.
 */
export async function keepOldSources(projectId: string): Promise<void> {
  if (kept.has(projectId) || !taskQueueService.isOpen) return;
  kept.add(projectId);
  const folder = getProjectDir(projectId);
  const episodes = await readdir(join(folder, 'episodes')).catch(() => []);
  await keepIn(folder, { projectId });
  for (const episodeId of episodes)
    await keepIn(join(folder, 'episodes', episodeId), { projectId, episodeId });
}

async function keepIn(workspace: string, place: { projectId: string; episodeId?: string }): Promise<void> {
  const path = join(workspace, 'canvas.json');
  const text = (await readTextIfThere(path).catch(() => undefined)) ?? '';
  const stored = parseCanvasDocument(text);
  if (!stored?.nodes.some(isOld)) return;
  const sourcesOf = readSources(readOpenCanvas(text));
  const jobs = taskQueueService
    .getQueue({ projectId: place.projectId, status: 'completed' })
    .filter(({ args }) => belongsTo(place, args));
  const jobsOf = groupBy(jobs, ({ args }) => args.nodeId);
  const nodes = stored.nodes.map((node) => {
    if (!isOld(node) || !jobsOf.get(node.id)?.some((job) => hasMade(job, node))) return node;
    const madeFrom = sourcesOf(node.id);
    return madeFrom ? { ...node, data: { ...node.data, madeFrom } } : node;
  });
  if (nodes.some((node, at) => node !== stored.nodes[at])) await writeJsonAtomic(path, { ...stored, nodes });
}

/** Later versions name the job with each medium. */
function isOld(node: unknown): node is CanvasNode {
  if (!isPlainObject(node) || !isPlainObject(node.data) || !isAiNodeType(String(node.type))) return false;
  const { madeFrom, madeBy, status } = node.data;
  return !madeFrom && !madeBy && status !== 'generating' && nodeHasResult(String(node.type), node.data);
}

function hasMade({ type, result = {} }: BackgroundTask, { type: kind, data }: CanvasNode): boolean {
  const fields = generationKindOf(type)?.node?.fieldsOf(result);
  return fields !== undefined && Object.values(fields).includes(nodeResult(kind, data));
}
