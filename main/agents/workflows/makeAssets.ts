import {
  type Canvas,
  type CanvasNode,
  explainLeft,
  kindsOrderedBy,
  type MediaFacts,
  nodeHasResult,
  readFilmPress,
  readMediaState,
  readOpenCanvas,
  settleGenerating,
  syncNodeInputs,
} from '../../../common/canvas';
import { isForSettings } from '../../../common/chat';
import { nextGeneration } from '../../../common/compositions';
import { textOf } from '../../../common/json';
import { belongsTo, type Place, placeFields } from '../../../common/project';
import { explainTaskError, isTaskOfNode, isTerminalStatus } from '../../../common/tasks';
import { quoteNames } from '../../../common/text';
import { readRegularText } from '../../../platform/files';
import { findNodesAtWork, readMediaFacts, tellNodeOfEnd } from '../../canvas';
import { readFilmState } from '../../compositions';
import { changeCanvasNode } from '../../projects';
import { explainFailure, mainLanguage, translateMain } from '../../requests';
import { taskQueueService } from '../../tasks';
import { inOrderOfAgents, limitContextOrders, orderForNode } from '../../tools';
import { describeLeftNodes, describeOpenNodes, notTried, stillOpen } from './describeOpenNodes';
import type { AskAgent, NodeFailure, StepAtWork } from './runPlannedSteps';
import { failureOf, StepJobs } from './StepJobs';

/**
 * Has the agent order what the canvas lacks, and sees those jobs through to their end. Nodes without a medium are named
 * in the chat, and for the steps to come. Throws when all jobs failed: a resumed step orders them again.
 */
export async function makeAssets(work: StepAtWork, askAgent: AskAgent): Promise<void> {
  const { state, setState, writer } = work.context;
  const start = Date.now();
  // First, or a job that ends during the next lines would count as dealt with before its result is in its node.
  const jobs = new StepJobs(work.ids);
  try {
    // What has ended before is in its node then; what ends later counts as made since.
    await taskQueueService.untilTold(work.place.projectId);
    await freeLostNodes(work);
    const canvas = await readStoredCanvas(work.output);
    const facts = await readMediaFacts(work.place, canvas);
    // What is added or changed meanwhile is for the next run, which the user starts.
    const { media, texts } = readFilmPress(readMediaState(canvas, facts));
    const ofAgent: readonly string[] = kindsOrderedBy('agent');
    const named = new Set(
      [...media.filter(({ type }) => ofAgent.includes(type)), ...texts].map(({ id }) => id),
    );
    const isMade = (nodeId: string) => listMade(work.place, start, nodeId).size > 0;
    limitContextOrders(work.requestContext, (nodeId) => named.has(nodeId) && !isMade(nodeId));
    // A node whose order was refused stays open: the agent may know more of it.
    const isOrdered = async () =>
      stillOpen(readMediaState(await readStoredCanvas(work.output), facts), named).length === 0;
    if (named.size > 0) {
      await askAgent(describeOpenNodes(canvas, [...named]), { isDone: isOrdered });
      const made = listMade(work.place, start);
      const now = await readStoredCanvas(work.output);
      const open = stillOpen(readMediaState(now, facts), named).filter((id) => !made.has(id));
      const left = describeLeftNodes(now, notTried(now, open));
      if (left) await askAgent(left, { isDone: isOrdered });
    }
    const wanted = new Set(media.map(({ id }) => id));
    const failedNodes = await finishJobs(work, jobs, wanted, facts);
    const withoutPictures = await findWithoutPictures(work, jobs);
    await setState({ ...state, failedNodes, withoutPictures });
    const parts = [listFailures(withoutPictures)];
    if (failedNodes.length > 0) {
      parts.unshift(`${translateMain('chatRuns.nodesNotGenerated')}\n${listFailures(failedNodes)}`);
    }
    const text = parts.filter(Boolean).join('\n\n');
    if (text) await writer?.write({ type: 'text-delta', payload: { text: `\n\n${text}` } });
  } finally {
    jobs.close();
  }
}

/** The nodes whose media have come since then, or that one among them: the user may have ordered some by hand. */
function listMade(place: Place, since: number, nodeId?: string): ReadonlySet<string> {
  const { projectId } = place;
  const made = taskQueueService
    .getQueue({ projectId, nodeId, status: 'completed' })
    .filter(({ args, updatedAt }) => updatedAt >= since && belongsTo(placeFields(place), args));
  return new Set(made.flatMap(({ args }) => textOf(args.nodeId) ?? []));
}

/**
 * Frees the stored nodes that say "generating" though no job for them is under way. An agent would pass them by, and
 * nobody else would ever start them.
 */
async function freeLostNodes({ place, output }: StepAtWork): Promise<void> {
  const { projectId } = place;
  const lastJobOf = (nodeId: string) =>
    taskQueueService
      .getQueue({ projectId, nodeId })
      .findLast((task) => isTaskOfNode(task, { ...placeFields(place), nodeId }));
  const free = (node: CanvasNode) => settleGenerating([node], findNodesAtWork(place))[0];
  for (const node of await readNodes(output)) {
    if (free(node) === node) continue;
    // It may have missed the end of its last job, and must not forget that this may be paid for.
    const last = lastJobOf(node.id);
    if (last && isTerminalStatus(last.status) && last.id !== node.data.madeBy) await tellNodeOfEnd(last);
    // Asks the queue once more, under the lock of the canvas: an order may have come meanwhile.
    await changeCanvasNode({ ...placeFields(place), nodeId: node.id }, free);
  }
}

/** `wanted` are the media for which the step was started. */
async function finishJobs(
  work: StepAtWork,
  jobs: StepJobs,
  wanted: ReadonlySet<string>,
  facts: MediaFacts,
): Promise<NodeFailure[]> {
  const { abortSignal } = work.context;
  const own = new OwnOrders(work, jobs, wanted, facts);
  for (;;) {
    const { endCount } = jobs;
    await own.placeReady();
    // What ended meanwhile may be what another node has waited for.
    if (jobs.endCount !== endCount) continue;
    if (!jobs.hasOpen()) break;
    await jobs.nextEnd(abortSignal);
  }
  const last = jobs.listLast();
  const nodes = new Map((await readNodes(work.output)).map((node) => [node.id, node]));
  const nameOf = (nodeId: string) => nameIn(nodes, nodeId);
  const toldOf = new Set(own.refusals.keys());
  const failed = last.flatMap((task) => {
    const { nodeId, label } = task.args;
    const reason = failureOf(task);
    const node = nodes.get(String(nodeId));
    // The user may have ordered it again by hand.
    const isMade = node && nodeHasResult(node.type, node.data) && !node.data.errorMessage;
    if (!reason || isMade) return [];
    toldOf.add(String(nodeId));
    const name = nameOf(textOf(nodeId) || textOf(label) || task.type);
    return { name, reason: explainTaskError(reason, translateMain) };
  });
  const refused = [...own.refusals].map(([nodeId, reason]) => ({ name: nameOf(nodeId), reason }));
  // What no run makes stays like this until the user does something about it.
  const film = await readFilmState(work.place);
  const left = film.media.left.flatMap((medium) => {
    if (toldOf.has(medium.id)) return [];
    toldOf.add(medium.id);
    const words = { translate: translateMain, language: mainLanguage() };
    return [{ name: medium.name, reason: explainLeft(medium, words) }];
  });
  const canvas = await readStoredCanvas(work.output);
  const media = readMediaState(canvas, facts);
  const whyLeft = (id: string) => {
    const names = own.heldBack.get(id) ?? media.get(id)?.waitsFor ?? [];
    if (names.length === 0) return translateMain('chatRuns.notOrdered');
    return translateMain('canvas.makeFirst', { names: quoteNames(names, mainLanguage()) });
  };
  const unordered = notTried(canvas, stillOpen(media, wanted))
    .filter((id) => !toldOf.has(id))
    .map((id) => ({ name: nameOf(id), reason: whyLeft(id) }));
  const failures = [...failed, ...refused, ...left, ...unordered];
  // Where each run would fail at the same, what else is new on the canvas would never get into the film.
  const isCutAllTheSame =
    (film.step === 'behind' || nextGeneration(film) === 'startCut') &&
    last.every(({ args }) => film.heldUp[String(args.nodeId)]);
  if (failed.length > 0 && failed.length === last.length && !isCutAllTheSame) {
    const reasons = last.map((task) => failureOf(task) ?? '');
    // The card with these very words has a button for the settings.
    throw new Error(reasons.every(isForSettings) ? reasons[0] : listFailures(failures));
  }
  return failures;
}

/** The films whose first frames the gateway has refused, with its reason. */
async function findWithoutPictures({ output }: StepAtWork, jobs: StepJobs): Promise<NodeFailure[]> {
  const nodes = new Map((await readNodes(output)).map((node) => [node.id, node]));
  return jobs.listLast().flatMap(({ args, result }) => {
    const refusal = textOf(result?.refusedPictures);
    if (!refusal) return [];
    const reason = explainTaskError(refusal, translateMain);
    return {
      name: nameIn(nodes, String(args.nodeId)),
      reason: translateMain('chatRuns.madeWithoutPictures', { reason }),
    };
  });
}

function nameIn(nodes: ReadonlyMap<string, CanvasNode>, nodeId: string): string {
  return textOf(nodes.get(nodeId)?.data.label)?.trim() || nodeId;
}

export function listFailures(failures: readonly NodeFailure[]): string {
  return failures.map(({ name, reason }) => `- ${[name, reason].filter(Boolean).join(': ')}`).join('\n');
}

/** The orders that the step places itself, each once in an attempt. */
class OwnOrders {
  /** Why nodes could not be ordered so far, by id. */
  readonly refusals = new Map<string, string>();
  /** The names of what is to be made before nodes, by their ids. */
  readonly heldBack = new Map<string, readonly string[]>();
  private readonly placed = new Set<string>();

  constructor(
    private readonly work: StepAtWork,
    private readonly jobs: StepJobs,
    private readonly wanted: ReadonlySet<string>,
    private readonly facts: MediaFacts,
  ) {}

  async placeReady(): Promise<void> {
    const { place, ids, output, context } = this.work;
    const stored = await readStoredCanvas(output);
    // A voice may have come back under another name.
    const { nodes } = syncNodeInputs(stored, { lengths: new Map(), translate: translateMain });
    const canvas = { ...stored, nodes };
    // What has an older medium would be taken as it is.
    const media = readMediaState(canvas, this.facts);
    const making = this.jobs.openNodeIds();
    const ofStep = new Set<string>(kindsOrderedBy('step'));
    const isFed = ({ id }: CanvasNode) =>
      canvas.edges.some(({ source, target }) => target === id && making.has(source));
    for (const node of canvas.nodes) {
      const { state, waitsFor = [] } = media.get(node.id) ?? {};
      const isDue = ofStep.has(node.type) && this.wanted.has(node.id);
      if (!isDue || this.placed.has(node.id) || (state !== 'missing' && state !== 'outdated')) continue;
      if (waitsFor.length > 0) this.heldBack.set(node.id, waitsFor);
      else this.heldBack.delete(node.id);
      if (waitsFor.length > 0 || isFed(node)) continue;
      context.abortSignal.throwIfAborted();
      try {
        const order = () => orderForNode({ ...placeFields(place), nodeId: node.id }, { step: ids });
        // Who stops the run meanwhile finds it in the queue.
        await inOrderOfAgents(place.projectId, order);
        this.placed.add(node.id);
        this.refusals.delete(node.id);
      } catch (error) {
        this.refusals.set(node.id, explainFailure(error));
      }
    }
  }
}

async function readNodes(path: string): Promise<CanvasNode[]> {
  return (await readStoredCanvas(path)).nodes;
}

async function readStoredCanvas(path: string): Promise<Canvas> {
  return readOpenCanvas(await readRegularText(path));
}
