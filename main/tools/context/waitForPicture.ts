import { readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { type CanvasNode, type OrderPlace, pictureOf, readCanvas } from '../../../common/canvas';
import { isTerminalStatus } from '../../../common/tasks';
import { locateCanvas } from '../../canvas';
import { taskQueueService } from '../../tasks';

const PAUSE_MS = 500;
/** A result is in its node a moment after its job has ended. */
const LATEST_RESULT_MS = 5000;

/**
 * Waits while the picture from which a film starts is being made: that of the first picture node that leads to the
 * film's, unless the film has pictures of its own.
 */
export async function waitForPicture(place: OrderPlace, signal: AbortSignal): Promise<void> {
  while (await isPictureUnderWay(place)) await sleep(PAUSE_MS, undefined, { signal });
}

async function isPictureUnderWay({ projectId, episodeId, nodeId }: OrderPlace): Promise<boolean> {
  const { path } = await locateCanvas(projectId, episodeId);
  const { nodes, edges } = readCanvas(await readFile(path, 'utf8'));
  const own = nodes.find(({ id }) => id === nodeId)?.data.sourceImageUrls;
  if (Array.isArray(own) && own.some((url) => typeof url === 'string' && url.trim())) return false;
  for (const { source } of edges.filter(({ target }) => target === nodeId)) {
    const node = nodes.find(({ id }) => id === source);
    if (node && isBeingMade(projectId, node)) return true;
    if (node && pictureOf(node)) return false;
  }
  return false;
}

function isBeingMade(projectId: string, { id, data }: CanvasNode): boolean {
  const job = taskQueueService
    .getQueue({ type: 'generate-image', projectId })
    .findLast(({ args }) => args.nodeId === id);
  if (!job) return false;
  if (!isTerminalStatus(job.status)) return true;
  return data.status === 'generating' && Date.now() - job.updatedAt < LATEST_RESULT_MS;
}
