import {
  type AiNodeType,
  type Canvas,
  type CanvasNode,
  isOrderedElsewhere,
  isSetBack,
  makeNodeOrder,
  type NodeOrder,
  type NodeOrderChannel,
  type NodeOrderRequests,
  type OrderHelpers,
  type OrderOptions,
  type OrderPlace,
  readOpenCanvas,
  sourcesOf,
} from '../../../common/canvas';
import { isPlainObject } from '../../../common/json';
import { MODEL_SETTING_KEYS, MODEL_SETTING_TYPES, pickModelForSetting } from '../../../common/settings';
import { isTaskOfNode, mayBePaid } from '../../../common/tasks';
import { readRegularText } from '../../../platform/files';
import {
  enqueueAiMusicTaskOnce,
  enqueueCanvasAudioTask,
  enqueueCanvasImageTask,
  enqueueCanvasVideoTask,
  enqueueCanvasVoiceCloneTask,
  enqueueLipSyncTask,
  enqueueSfxTask,
  measureFilm,
} from '../../generation';
import { changeCanvasNode, locateCanvas, readProjectTypeAndAspectRatio } from '../../projects';
import { mainLanguage, translateMain } from '../../requests';
import { readCast } from '../../series';
import { getModelSettings, modelService } from '../../settings';
import { type EnqueueAnswer, type EnqueueOptions, taskQueueService, whileOrdering } from '../../tasks';

type Enqueue<Channel extends NodeOrderChannel> = (
  request: NodeOrderRequests[Channel],
  options?: EnqueueOptions,
) => Promise<EnqueueAnswer>;

/** What can be ordered here. The window's own requests lead to the same functions. */
const ENQUEUE: { [Channel in NodeOrderChannel]?: Enqueue<Channel> } = {
  'image:generate': enqueueCanvasImageTask,
  'audio:generate': enqueueCanvasAudioTask,
  'sfx:generate': enqueueSfxTask,
  'ai-music:generate': enqueueAiMusicTaskOnce,
  'video:generate': enqueueCanvasVideoTask,
  'voice-clone:generate': enqueueCanvasVoiceCloneTask,
  'lipSync:generate': enqueueLipSyncTask,
};

export interface NodeOrderOptions extends OrderOptions {
  /** The workflow step that waits for the job. */
  step?: EnqueueOptions;
  /** A node of any other kind is refused. */
  kind?: AiNodeType;
  /** What the asker would add to the data of the node. It counts for this order. */
  addTo?(data: CanvasNode['data']): Record<string, unknown>;
  /** Sees the order before it goes out, and may change its request. */
  review?(order: NodeOrder, canvas: Canvas): Promise<void>;
}

/**
 * Orders the medium of a stored node as the node's own button does, and sets the node to "generating"; the end of the
 * job fills it. Answers the id of the task and what was ordered. Throws the reason when there is no order.
 */
export async function orderForNode(
  wanted: OrderPlace,
  { step, kind, addTo, review, ...options }: NodeOrderOptions = {},
): Promise<{ taskId: string; order: NodeOrder }> {
  // At once: whoever calls has just seen that there is no medium yet.
  const lookedAt = Date.now();
  const { absolutePath, episodeId } = await locateCanvas(wanted.projectId, wanted.episodeId);
  const place = { ...wanted, episodeId };
  const canvas = readOpenCanvas(await readRegularText(absolutePath));
  const node = canvas.nodes.find(({ id }) => id === place.nodeId);
  if (node && kind && node.type !== kind) {
    throw new Error(`Node ${node.id} is of the type ${node.type}, not ${kind}`);
  }
  // Who sets a node back wants it made again. One that kept its older medium shows no failure.
  if (node && !isSetBack(node)) refuseSecondPayment(place, node);
  const completed = node && addTo ? withData(canvas, node, addTo(node.data)) : canvas;
  const order = await makeNodeOrder(completed, place, await createOrderHelpers(place.projectId), options);
  if (node) keepOwnSources(order, canvas, node);
  await review?.(order, completed);
  const placing = () => placeOrder(place, order, { ...step, lookedAt });
  return { taskId: await whileOrdering(place, placing), order };
}

async function placeOrder(place: OrderPlace, order: NodeOrder, options: EnqueueOptions): Promise<string> {
  const enqueue = ENQUEUE[order.channel] as Enqueue<NodeOrderChannel> | undefined;
  if (!enqueue) throw new Error(`Nothing here orders "${order.channel}"`);
  // Before the job is stored: its end may come at any time from then on.
  const { orderedFrom: sources, ...patch } = order.nodePatch;
  let before: CanvasNode['data'] | undefined;
  await changeCanvasNode(place, (node) => {
    before = node.data;
    const { errorMessage, orderedFrom, ...data } = node.data;
    return { ...node, data: { ...data, ...patch, status: 'generating' } };
  });
  const { status, errorMessage, orderedFrom } = before ?? {};
  // With these the node counts as paid for. Were the program killed before there is a job, nobody would ever order it again.
  let told: Promise<unknown> | undefined;
  const tellSources = () => {
    told ??= changeCanvasNode(place, (node) =>
      sources && node.data.status === 'generating'
        ? { ...node, data: { ...node.data, orderedFrom: sources } }
        : undefined,
    ).catch((error) => console.error('[canvas-patch] Order not noted:', place.nodeId, error));
    return told;
  };
  const stopListening = taskQueueService.registerTaskQueuedHook((task) => {
    if (isTaskOfNode(task, place)) void tellSources();
  });
  try {
    const answer = await enqueue(order.request, { ...options, nodeBefore: { status, errorMessage } });
    if (!answer.success) throw new Error(answer.error);
    await tellSources();
    return answer.taskId;
  } catch (error) {
    // A job that was under way already may have ended meanwhile.
    await changeCanvasNode(place, (node) =>
      node.data.status === 'generating'
        ? { ...node, data: { ...node.data, status, errorMessage, orderedFrom } }
        : undefined,
    );
    throw error;
  } finally {
    stopListening();
  }
}

/** An order whose answer was lost may have been carried out all the same: paying for it again is up to the user. */
function refuseSecondPayment(place: OrderPlace, node: CanvasNode): void {
  const job = taskQueueService
    .getQueue({ projectId: place.projectId })
    .findLast((task) => isTaskOfNode(task, place));
  if (!(job ? mayBePaid(job) : isOrderedElsewhere(node))) return;
  throw new Error(
    'The last order for this node had no answer, so it may be paid for already. Only the user may order it again, on the canvas.',
  );
}

/**
 * What an agent has added for this order alone, such as a translation, the node does not say. With that the medium would be
 * out of date at once, and a refused order not be known again.
 */
function keepOwnSources({ request, nodePatch }: NodeOrder, canvas: Canvas, node: CanvasNode): void {
  const { orderedFrom } = nodePatch;
  const own = sourcesOf(node.id, withData(canvas, node, nodePatch));
  if (!own || !isPlainObject(orderedFrom)) return;
  Object.assign(request, { orderedFrom: own });
  if (own.words) Object.assign(nodePatch, { orderedFrom: { ...orderedFrom, words: own.words } });
}

function withData(canvas: Canvas, node: CanvasNode, added: Record<string, unknown>): Canvas {
  const changed = { ...node, data: { ...node.data, ...added } };
  return { ...canvas, nodes: canvas.nodes.map((other) => (other === node ? changed : other)) };
}

async function createOrderHelpers(projectId: string): Promise<OrderHelpers> {
  const [settings, models, { aspectRatio = '16:9' }] = await Promise.all([
    getModelSettings(),
    modelService.ensureCachedModels(),
    readProjectTypeAndAspectRatio(projectId),
  ]);
  return {
    aspectRatio,
    translate: translateMain,
    language: mainLanguage,
    modelFor(type) {
      const key = MODEL_SETTING_KEYS.find((name) => MODEL_SETTING_TYPES[name] === type);
      return key ? pickModelForSetting(key, settings, models) : '';
    },
    checkModel: async (id, type) => ({
      available: models.some((model) => model.id === id && model.type === type),
    }),
    measure: ({ url }) => measureFilm(url, { projectId, source: 'agent' }),
    readCast,
    planSegments: async () => {
      throw new Error('Long films are cut on the canvas');
    },
  };
}
