import { readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { type CanvasNode, type OrderPlace, pictureOf, readOpenCanvas } from '../../../common/canvas';
import { type BackgroundTask, isTaskOfNode, isTerminalStatus } from '../../../common/tasks';
import { locateCanvas } from '../../projects';
import { taskQueueService } from '../../tasks';

const PAUSE_MS = 500;
/** A result is in its node a moment after its job has ended. */
const LATEST_RESULT_MS = 5000;

/**
 * Waits while the picture from which a film starts is being made: that of the first picture node that leads to the
 * film's, unless the film has pictures of its own.
 */
export async function waitForPicture(place: OrderPlace, signal: AbortSignal): Promise<void> {
  for (let job = await findPictureJob(place); job; job = await findPictureJob(place)) {
    // Dozens of films may wait at once: only the job is looked at again and again, not the canvas.
    do await sleep(PAUSE_MS, undefined, { signal });
    while (isUnfinished(taskQueueService.getTaskById(job.id)));
  }
}

const isUnfinished = (job: BackgroundTask | undefined) => job !== undefined && !isTerminalStatus(job.status);

async function findPictureJob({
  projectId,
  nodeId,
  ...wanted
}: OrderPlace): Promise<BackgroundTask | undefined> {
  const { absolutePath, episodeId } = await locateCanvas(projectId, wanted.episodeId);
  const { nodes, edges } = readOpenCanvas(await readFile(absolutePath, 'utf8'));
  const own = nodes.find(({ id }) => id === nodeId)?.data.sourceImageUrls;
  if (Array.isArray(own) && own.some((url) => typeof url === 'string' && url.trim())) return undefined;
  for (const { source } of edges.filter(({ target }) => target === nodeId)) {
    const node = nodes.find(({ id }) => id === source);
    const job = node && findJobOf({ projectId, episodeId }, node);
    if (job || (node && pictureOf(node))) return job;
  }
  return undefined;
}

/** The job that is making the picture of a node, or whose result is on its way there. */
function findJobOf(
  { projectId, episodeId }: Omit<OrderPlace, 'nodeId'>,
  { id, data }: CanvasNode,
): BackgroundTask | undefined {
  const job = taskQueueService
    .getQueue({ type: 'generate-image', projectId })
    .findLast((task) => isTaskOfNode(task, { projectId, episodeId, nodeId: id }));
  const isRecent = job && data.status === 'generating' && Date.now() - job.updatedAt < LATEST_RESULT_MS;
  return isUnfinished(job) || isRecent ? job : undefined;
}
