import {
  type AiNodeType,
  type Canvas,
  type CanvasNode,
  type HeldUp,
  type HeldUpNodes,
  isAiNodeType,
  isOrderedElsewhere,
  isSetBack,
  type MediaFacts,
  nodeHasResult,
  readSources,
} from '../../common/canvas';
import { isSame, textOf } from '../../common/json';
import { type Place, placeFields } from '../../common/project';
import {
  AI_MUSIC_MODEL_ID,
  LIP_SYNC_MODEL,
  type ModelSettingKey,
  MULTI_DIALOGUE_MODEL_ID,
  musicModelOf,
  pickModelForSetting,
  QUORVEL_STUDIO_MODEL_ID,
} from '../../common/settings';
import {
  type BackgroundTask,
  isModelStillRefused,
  isTaskOfNode,
  mayBePaid,
  refusedModelOf,
} from '../../common/tasks';
import { isRefusedForGood } from '../../platform/agents';
import { supabaseAuthService } from '../account';
import { folderOf, readCanvasIn } from '../projects';
import { readCast } from '../series';
import { hasHostedService } from '../service-config';
import { getKnownModelSettings, markGatewayChoices, modelService } from '../settings';
import { taskQueueService } from '../tasks';
import { findRetouched } from './findRetouched';

/** The setting that names the model of a kind whose node names none. */
const SETTINGS: Partial<Record<AiNodeType, ModelSettingKey>> = {
  aiImage: 'imageModel',
  aiVideo: 'videoModel',
  aiAudio: 'ttsModel',
  aiSfx: 'sfxModel',
  aiVoiceClone: 'voiceCloneModel',
  aiText: 'chatModel',
};
/** The only model of a kind, where that is asked for before each order. */
const ONLY_MODELS: Partial<Record<AiNodeType, string>> = {
  digitalHuman: LIP_SYNC_MODEL,
  aiMultiDialogue: MULTI_DIALOGUE_MODEL_ID,
  quorvelStudio: QUORVEL_STUDIO_MODEL_ID,
};
/** What they are made from reaches their models through the cloud storage of an account alone. */
const NEED_STORAGE: readonly string[] = ['digitalHuman', 'aiVoiceClone'];

/** What the reading of a canvas takes from elsewhere. */
export async function readMediaFacts(place: Place, known?: Canvas): Promise<MediaFacts> {
  const canvas = known ?? (await readCanvasIn(folderOf(place)));
  const [heldUp, retouched, cast] = await Promise.all([
    findHeldUp(place, canvas),
    findRetouched(canvas),
    readCast(place.projectId).catch(() => undefined),
  ]);
  const hasCast = cast && cast.characters.length + cast.locations.length > 0;
  return { heldUp, retouched, ...(hasCast && { cast }) };
}

/** The nodes for which another order would make nothing, or must not go out unasked, as queue and settings tell. */
export async function findHeldUp(place: Place, known?: Canvas): Promise<HeldUpNodes> {
  const canvas = known ?? (await readCanvasIn(folderOf(place)));
  const nodes = canvas.nodes.filter(({ type }) => isAiNodeType(type));
  const needsStorage = nodes.some(({ type }) => NEED_STORAGE.includes(type));
  const [modelOf, hasStorage, choices] = await Promise.all([
    readModels(nodes),
    // It belongs to the account.
    !needsStorage || hasAccount(),
    markGatewayChoices(),
  ]);
  const last = findLastTasks(place);
  const sourcesOf = readSources(canvas);
  return Object.fromEntries(
    nodes.flatMap((node) => {
      const task = last.get(node.id);
      const found =
        (task ? findLostOrder(task, node) : findForeignOrder(node)) ??
        (modelOf(node) === undefined ? { why: 'noModel' as const } : undefined) ??
        (!hasStorage && NEED_STORAGE.includes(node.type) ? { why: 'noStorage' as const } : undefined) ??
        (task && findRefusal(task, node, sourcesOf, modelOf, choices));
      return found ? [[node.id, found]] : [];
    }),
  );
}

/** By node. */
function findLastTasks(place: Place): ReadonlyMap<string, BackgroundTask> {
  const tasks = taskQueueService.isOpen ? taskQueueService.getQueue({ projectId: place.projectId }) : [];
  return new Map(
    tasks.flatMap((task) => {
      const nodeId = textOf(task.args.nodeId);
      return nodeId && isTaskOfNode(task, { ...placeFields(place), nodeId }) ? [[nodeId, task]] : [];
    }),
  );
}

/** Whoever has set a medium back since wants it made again. */
function findLostOrder(task: BackgroundTask, node: CanvasNode): HeldUp | undefined {
  return mayBePaid(task) && !isSetBack(node) ? { why: 'unanswered' } : undefined;
}

/** Another machine may be making it. */
function findForeignOrder(node: CanvasNode): HeldUp | undefined {
  return taskQueueService.isOpen && isOrderedElsewhere(node) ? { why: 'unanswered' } : undefined;
}

/**
 * The service would refuse the same order again; with another model or voice, or other words, it may take it. So may the
 * service that the settings name now (`choices`).
 */
function findRefusal(
  task: BackgroundTask,
  node: CanvasNode,
  sourcesOf: ReturnType<typeof readSources>,
  modelOf: ModelOf,
  choices: string,
): HeldUp | undefined {
  const { status, error = '', args } = task;
  if (status !== 'failed' || !args.orderedFrom) return undefined;
  if (args.orderedWith && args.orderedWith !== choices) return undefined;
  const [, code, reason = code ? '' : error] = /HTTP (\d{3})\)?(?:: (.*))?$/s.exec(error) ?? [];
  const named = textOf(node.data.model)?.trim();
  let isOther: boolean;
  if (refusedModelOf(task)) {
    // Another order tries that of the settings, too.
    const ofSettings = modelOf({ ...node, data: { ...node.data, model: '' } });
    isOther = !isModelStillRefused(task, { named, ofSettings });
  } else {
    if (!isRefusedForGood(code ? Number(code) : undefined, reason)) return undefined;
    const model = textOf(args.model)?.trim();
    isOther = model !== undefined && model !== '' && model !== modelOf(node);
  }
  // The task has been stored as text, which drops what is not there.
  const now = JSON.parse(JSON.stringify(sourcesOf(node.id) ?? {}));
  return isOther || !isSame(args.orderedFrom, now)
    ? undefined
    : { why: 'refused', ...(reason && { reason }) };
}

/** "" where nobody can tell yet; nothing when there is none. */
type ModelOf = (node: CanvasNode) => string | undefined;

async function readModels(nodes: readonly CanvasNode[]): Promise<ModelOf> {
  const settings = await getKnownModelSettings();
  const catalog = modelService.getCachedModels();
  const isKnown = catalog !== null || nodes.length === 0 || !(await hasAccount());
  // Its service may take its time, or not answer: the next reading knows.
  if (!isKnown) void modelService.ensureCachedModels();
  const hasNoMusic =
    nodes.some(({ type }) => type === 'aiMusic') && !musicModelOf(settings).trim() && !(await hasAccount());
  return ({ type, data }) => {
    const kind = type as AiNodeType;
    const only = ONLY_MODELS[kind];
    if (only) return !isKnown || catalog?.some(({ id }) => id === only) ? only : undefined;
    const named = textOf(data.model)?.trim();
    // All nodes name the account's, which stands for the one of the settings.
    if (kind === 'aiMusic' && hasNoMusic && (!named || named === AI_MUSIC_MODEL_ID)) return undefined;
    const key = SETTINGS[kind];
    const model = named || (key ? pickModelForSetting(key, settings, catalog) : '');
    if (!model && kind === 'aiMusic') return musicModelOf(settings);
    if (model || !key || !isKnown) return model;
    // A sound may still be found in the library, until that was tried.
    const isUntried = kind === 'aiSfx' && (data.status !== 'error' || nodeHasResult(kind, data));
    return isUntried ? '' : undefined;
  };
}

async function hasAccount(): Promise<boolean> {
  return hasHostedService() && (await supabaseAuthService.getCurrentSession()).loggedIn;
}
