import { setTimeout as sleep } from 'node:timers/promises';
import {
  type Canvas,
  type CanvasNode,
  type CastPicture,
  isOfShot,
  type OrderPlace,
  pictureOf,
  readCastPictures,
  readOpenCanvas,
} from '../../../common/canvas';
import { textOf } from '../../../common/json';
import { type BackgroundTask, isTaskOfNode, isTerminalStatus } from '../../../common/tasks';
import { readRegularText } from '../../../platform/files';
import { locateCanvas } from '../../projects';
import { readCast } from '../../series';
import { taskQueueService } from '../../tasks';

const PAUSE_MS = 500;
/** A series may have many cards. */
const CAST_PAUSE_MS = 2000;
/** A result is in its node a moment after its job has ended. */
const LATEST_RESULT_MS = 5000;

/**
 * Waits while pictures that lead to a node are being made. A film starts from the first of them, unless it has pictures
 * of its own; a picture takes them all for its references. `earlier` holds the orders that were called for before this
 * one and are not in the queue yet, by node: they may wait themselves.
 */
export async function waitForPicture(
  wanted: OrderPlace,
  earlier: Map<string, Promise<unknown>>,
  signal: AbortSignal,
): Promise<void> {
  const { absolutePath, episodeId } = await locateCanvas(wanted.projectId, wanted.episodeId);
  const place = { ...wanted, episodeId };
  for (;;) {
    const canvas = readOpenCanvas(await readRegularText(absolutePath));
    const isComing = (node: CanvasNode) => earlier.has(node.id) || findJobOf(place, node) !== undefined;
    const ofCast = await findCast(canvas, place);
    if (ofCast.some((member) => member.isComing)) {
      await sleep(CAST_PAUSE_MS, undefined, { signal });
      continue;
    }
    const shown = canvas.nodes.filter(({ id }) => ofCast.some(({ node }) => node?.id === id));
    const coming = [...picturesToTake(canvas, place.nodeId, isComing), ...shown].find(isComing);
    if (!coming) return;
    await earlier.get(coming.id);
    earlier.delete(coming.id);
    signal.throwIfAborted();
    const job = findJobOf(place, coming);
    // Dozens of films may wait at once: only the job is looked at again and again, not the canvas.
    while (job) {
      await sleep(PAUSE_MS, undefined, { signal });
      if (!isUnfinished(taskQueueService.getTaskById(job.id))) break;
    }
  }
}

/** The people and the place that a picture of a series shows. */
async function findCast(canvas: Canvas, { projectId, nodeId }: OrderPlace): Promise<CastPicture[]> {
  const isPicture = canvas.nodes.some(({ id, type }) => id === nodeId && type === 'aiImage');
  if (!isPicture || !isOfShot(canvas, nodeId)) return [];
  return readCastPictures(canvas, await readCast(projectId))(nodeId);
}

/** The nodes whose pictures go into the order of another. */
function picturesToTake(
  { nodes, edges }: Canvas,
  nodeId: string,
  isComing: (node: CanvasNode) => boolean,
): CanvasNode[] {
  const target = nodes.find(({ id }) => id === nodeId);
  const sources = edges.filter((edge) => edge.target === nodeId).map(({ source }) => source);
  const pictures = sources.flatMap((source) => {
    const node = nodes.find(({ id }) => id === source);
    return node && pictureOf(node) !== undefined ? node : [];
  });
  if (target?.type === 'aiImage') return pictures;
  const offered = pictures.filter((node) => pictureOf(node) || isComing(node));
  const urls = target?.data.sourceImageUrls;
  const own = (Array.isArray(urls) ? urls : []).flatMap((url) => textOf(url)?.trim() || []);
  if (own.length === 0) return offered.slice(0, 1);
  // Those that it names may be made again at this moment, whether a link leads from them or not.
  const named = nodes.filter((node) => own.includes(pictureOf(node)?.trim() || '-'));
  return [...offered.filter((node) => !pictureOf(node)), ...named];
}

const isUnfinished = (job: BackgroundTask | undefined) => job !== undefined && !isTerminalStatus(job.status);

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
