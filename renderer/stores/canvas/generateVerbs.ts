import {
  type AiNodeType,
  type Canvas,
  type CanvasNode,
  isAiNodeType,
  isOfShot,
  isOrderedElsewhere,
  makeNodeOrder,
  NodeOrderRefused,
  type OrderPlace,
  readMediaState,
} from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import { nodeKey, type PlaceFields } from '../../../common/project';
import { quoteNames } from '../../../common/text';
import { t, uiLanguage } from '../../language';
import { useToastStore } from '../../widgets';
import { useProjectStore } from '../projects/useProjectStore';
import { inTurn } from './CanvasFile';
import type { GenerationVerbs, StoreAccess } from './canvasFacts';
import { findBusyNodes, hasOrdered } from './followJobs';
import { createOrderHelpers, readCast, sendNodeOrder } from './orderHelpers';
import { untouchedFields } from './untouchedFields';

type GenerateVerbs = Pick<GenerationVerbs, 'generateNode' | 'applyCatalogSfx'>;
type GenerateOptions = Parameters<GenerateVerbs['generateNode']>[1];

/**
 * A node is marked before anything else, so that a second press finds it at work, and saved before its order goes out:
 * the end of the job fills the stored node, whatever the window does meanwhile.
 */
export function createGenerateVerbs({ get }: StoreAccess) {
  const ordering = new Set<string>();

  const isOpen = ({ projectId, episodeId }: PlaceFields) =>
    get().loadedProjectId === projectId && get().loadedEpisodeId === episodeId;

  function begin(nodeId: string) {
    const { nodes, edges, loadedProjectId, loadedEpisodeId, patchNodeData } = get();
    const node = nodes.find(({ id }) => id === nodeId);
    if (!loadedProjectId || !node || !isAiNodeType(node.type) || node.data.status === 'generating') {
      return undefined;
    }
    patchNodeData(nodeId, { status: 'generating', errorMessage: undefined });
    const place = {
      projectId: loadedProjectId,
      ...(loadedEpisodeId !== undefined && { episodeId: loadedEpisodeId }),
    };
    return { node, kind: node.type, canvas: { nodes, edges }, place };
  }

  const madeBy = (nodeId: string) => get().nodes.find(({ id }) => id === nodeId)?.data.madeBy;

  /** The node as it was ordered. What the user has changed while the order was being made stays. */
  function patchUntouched({ id, data }: CanvasNode, patch: Record<string, unknown>): void {
    const now = get().nodes.find((node) => node.id === id);
    get().patchNodeData(id, untouchedFields(patch, data, now?.data));
  }

  /** Throws when the node would not be found at the end of its job. */
  async function save(place: PlaceFields, nodeId: string): Promise<void> {
    const isSaved = await get().saveCanvas();
    if (!isOpen(place)) {
      // What was closed is on its way to the file.
      await inTurn(async () => undefined);
      return;
    }
    if (!isSaved) throw new Error(t('common.saveFailed'));
    if (!get().nodes.some(({ id }) => id === nodeId))
      throw new NodeOrderRefused('The node was deleted', true);
  }

  /** Names what is to be made first: a picture without its faces would be paid for, and paid for again with them. */
  async function waitsForOthers(
    canvas: Canvas,
    { projectId, nodeId }: OrderPlace,
  ): Promise<string | undefined> {
    const cast = isOfShot(canvas, nodeId) ? await readCast(projectId) : undefined;
    const names = readMediaState(canvas, { cast }).get(nodeId)?.waitsFor ?? [];
    return names.length > 0 ? t('canvas.makeFirst', { names: quoteNames(names, uiLanguage()) }) : undefined;
  }

  async function isMadeElsewhere(node: CanvasNode, place: PlaceFields): Promise<string | undefined> {
    const isForeign = isOrderedElsewhere(node) && (await hasOrdered(place, node.id)) === false;
    return isForeign ? t('canvas.orderedElsewhere') : undefined;
  }

  /** Says why nothing was ordered, and offers to do it all the same. */
  function askFirst(message: string, { nodeId, ...place }: OrderPlace, options: GenerateOptions): void {
    const before = madeBy(nodeId);
    useToastStore.getState().addToast({
      message,
      tone: 'warning',
      duration: 10_000,
      action: {
        label: t('canvas.makeAnyway'),
        onClick: () => {
          // The notice may outlast what it tells of.
          if (isOpen(place) && madeBy(nodeId) === before) void verbs.generateNode(nodeId, options);
        },
      },
    });
  }

  const verbs: GenerateVerbs = {
    async generateNode(nodeId, { mayBeEarly = false, mayBePaid = false, ...options } = {}) {
      const begun = begin(nodeId);
      if (!begun) return false;
      const { node, kind, canvas, place } = begun;
      const key = nodeKey({ ...place, nodeId });
      ordering.add(key);
      try {
        const ofNode = { ...place, nodeId };
        const elsewhere = mayBePaid ? undefined : await isMadeElsewhere(node, place);
        const doubt = elsewhere ?? (mayBeEarly ? undefined : await waitsForOthers(canvas, ofNode));
        if (doubt) {
          askFirst(doubt, ofNode, { ...options, mayBePaid: true, mayBeEarly: mayBeEarly || !elsewhere });
          throw new NodeOrderRefused(doubt, true);
        }
        const order = await makeNodeOrder(canvas, { ...place, nodeId }, createOrderHelpers(), options);
        if (isOpen(place)) patchUntouched(node, order.nodePatch);
        await save(place, nodeId);
        // An agent's job for it may have ended since the press: that is what was wanted.
        if (isOpen(place) && madeBy(nodeId) !== node.data.madeBy) return true;
        const answer = await sendNodeOrder(order);
        if (!answer.success) throw new Error(answer.error);
        tellOrdered(kind, answer.taskId);
        return true;
      } catch (error) {
        // An agent may have ordered it at the same moment: that job will fill the node.
        const isBusy = !(error instanceof NodeOrderRefused) && (await findBusyNodes(place))?.has(nodeId);
        if (isBusy) return false;
        const { isSilent, nodePatch } =
          error instanceof NodeOrderRefused ? error : { isSilent: false, nodePatch: {} };
        const message = messageOf(error, t('canvas.aiImage.error'));
        const { status, errorMessage } = isSilent ? node.data : { status: 'error', errorMessage: message };
        const { orderedFrom } = node.data;
        if (isOpen(place)) {
          patchUntouched(node, nodePatch);
          get().patchNodeData(nodeId, { status, errorMessage, orderedFrom });
        }
        const hasDock = kind === 'ltxDirector' || kind === 'quorvelStudio';
        if (!isSilent && (hasDock || !isOpen(place))) useToastStore.getState().addToast({ message });
        return false;
      } finally {
        ordering.delete(key);
      }
    },

    async applyCatalogSfx(nodeId, entryId) {
      const begun = begin(nodeId);
      if (!begun) return;
      const { place } = begun;
      const key = nodeKey({ ...place, nodeId });
      ordering.add(key);
      const finish = (outcome: Record<string, unknown>) => {
        if (isOpen(place)) get().patchNodeData(nodeId, outcome);
      };
      try {
        await save(place, nodeId);
        const answer = await appBridge.sfx.applyCatalog({ entryId, nodeId, ...place, overwrite: true });
        if (!answer.success) throw new Error(answer.error || t('canvas.aiSfx.applyFailed'));
        const { assetUrl: resultAudioPath, resultDuration } = answer;
        finish({ status: 'done', resultAudioPath, resultDuration, errorMessage: undefined });
      } catch (error) {
        finish({ status: 'error', errorMessage: messageOf(error, t('canvas.aiSfx.applyFailed')) });
        throw error;
      } finally {
        ordering.delete(key);
      }
    },
  };
  const isOrdering = (place: PlaceFields, nodeId: string) => ordering.has(nodeKey({ ...place, nodeId }));
  return { verbs, isOrdering };
}

const OWN_NOTICES: readonly AiNodeType[] = ['aiVideoUpscale', 'ltxDirector', 'quorvelStudio'];

/** Speech is there in a moment, and a sound of the library without a task at once. */
function tellOrdered(kind: AiNodeType, taskId: string | undefined): void {
  if (kind === 'aiAudio' || !taskId) return;
  useToastStore.getState().addToast({
    message: t(OWN_NOTICES.includes(kind) ? `canvas.${kind}.taskSubmitted` : 'statusBar.taskSubmitted'),
    tone: 'success',
    duration: 6000,
    action: {
      label: t('statusBar.viewHistory'),
      onClick: () => useProjectStore.getState().setMediaTaskHistoryVisible(true),
    },
  });
}
