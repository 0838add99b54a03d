/*
 * Has models rewrite a studio node's prompt or fill in a music node, and writes the result back if
 * it is still wanted. The answers come long after the request, so state is read again after each
 * wait before a node is touched. For rewriting, `quorvelEnhanceByNodeId` in the store holds the id
 * of the running request for each node; starting anew, cancelling and restoring all work through
 * that entry. The other verbs compare the open canvas with the one remembered at the start.
 * Failures end as a toast, as an error on the node or in the console.
 */
import { isNodeOf, mapNodes, patchData } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import {
  applyEnhancedPrompt,
  clearEnhanceRequest,
  isLatestEnhanceRequest,
  lacksEnhanceMedia,
  quorvelEnhanceBaseline,
  restorePromptBeforeEnhance,
  withoutKeys,
} from '../../../common/generation';
import { t, uiLanguage } from '../../language';
import { type NoticeTone, useToastStore } from '../../widgets';
import type { GenerationVerbs, StoreAccess } from './canvasFacts';
import { rememberCanvas } from './rememberCanvas';
import { untouchedFields } from './untouchedFields';

type PromptVerbs = Omit<GenerationVerbs, 'generateNode' | 'applyCatalogSfx'>;

/** What models write into the fields of a node while the user waits. */
export function createPromptVerbs({ get, set }: StoreAccess) {
  // Looks in the store at each call, so a call after a wait finds the node as it is then, or
  // nothing if it was deleted.
  const findNode = (nodeId: string) => get().nodes.find(({ id }) => id === nodeId);
  const tell = (message: string, tone?: NoticeTone) => useToastStore.getState().addToast({ message, tone });

  const verbs: PromptVerbs = {
    async cancelReversePrompt(nodeId) {
      const isOpen = rememberCanvas(get);
      const { loadedProjectId, loadedEpisodeId: episodeId } = get();
      const projectId = loadedProjectId ?? undefined;
      try {
        const { success } = await appBridge.image.abortReversePrompt({ projectId, episodeId, nodeId });
        // Without success, or with another canvas open by now, the node keeps its status.
        if (success && isOpen()) {
          get().patchNodeData(nodeId, { status: 'cancelled', errorMessage: undefined });
        }
      } catch (error) {
        console.error('[canvas] Reverse prompt not cancelled:', error);
      }
    },

    async enhanceStudioPrompt(nodeId) {
      const node = findNode(nodeId);
      const baseline = isNodeOf(node, 'quorvelStudio') ? quorvelEnhanceBaseline(node.data) : '';
      if (!isNodeOf(node, 'quorvelStudio') || !baseline) return;
      const earlier = get().quorvelEnhanceByNodeId[nodeId];
      // Not awaited: the new request needn't wait for the old one to stop, and `cancel` handles
      // its own failure.
      if (earlier) cancel(earlier.clientRequestId);
      const clientRequestId = crypto.randomUUID();
      set({ quorvelEnhanceByNodeId: { ...get().quorvelEnhanceByNodeId, [nodeId]: { clientRequestId } } });
      // A function rather than an object, so that each check sees the map after the wait and not
      // as it was at the start.
      const request = () => ({
        loadingByNodeId: get().quorvelEnhanceByNodeId,
        nodeId,
        clientRequestId,
      });
      const { mode, enhanceModel, source, images } = node.data;
      try {
        // An empty image slot is sent as null, which keeps the other pictures at their positions.
        const answer = await appBridge.quorvel.enhancePrompt({
          clientRequestId,
          projectId: get().loadedProjectId ?? undefined,
          mode,
          prompt: baseline,
          enhanceModel,
          sourceAssetUrl: source?.assetUrl ?? null,
          imageAssetUrls: images.map((slot) => slot?.assetUrl ?? null),
          outputLanguage: uiLanguage(),
        });
        // A cancelled or replaced request ends here without a word; `finally` still runs.
        if (!isLatestEnhanceRequest(request())) return;
        if (!answer.ok) {
          if (answer.code !== 'aborted') tell(answer.error || t('canvas.quorvelStudio.enhanceFailed'));
          return;
        }
        // The user may have edited or deleted the node meanwhile, so the text is applied to its
        // present data and not to `node.data`.
        const current = findNode(nodeId);
        if (!isNodeOf(current, 'quorvelStudio')) return;
        const { data } = current;
        get().patchNodeData(
          nodeId,
          applyEnhancedPrompt({ previous: data, baseline, enhanced: answer.prompt }),
        );
        if (lacksEnhanceMedia(mode, data)) tell(t('canvas.quorvelStudio.enhanceNoMediaHint'), 'accent');
      } catch (error) {
        // Has to be asked before `finally` clears the entry.
        const isWaitedFor = isLatestEnhanceRequest(request());
        if (isWaitedFor) tell(messageOf(error, t('canvas.quorvelStudio.enhanceFailed')));
      } finally {
        set({ quorvelEnhanceByNodeId: clearEnhanceRequest(request()) });
      }
    },
    async cancelStudioEnhance(nodeId) {
      const { quorvelEnhanceByNodeId: running } = get();
      const request = running[nodeId];
      if (!request) return;
      // The entry goes before the wait for the main process, so an answer that arrives in between
      // is no longer taken.
      set({ quorvelEnhanceByNodeId: withoutKeys(running, [nodeId]) });
      await cancel(request.clientRequestId);
    },
    async restoreStudioPrompt(nodeId) {
      // Cancelling comes first, or a late answer could overwrite the restored prompt. The node is
      // looked up only after that wait.
      await get().cancelStudioEnhance(nodeId);
      const node = findNode(nodeId);
      if (!isNodeOf(node, 'quorvelStudio')) return;
      const restored = restorePromptBeforeEnhance(node.data);
      if (restored.prompt) get().patchNodeData(nodeId, restored);
    },

    async fillAiMusic({ nodeId, prompt, chatModel, onStreamDelta }) {
      const node = findNode(nodeId);
      if (!isNodeOf(node, 'aiMusic') || !prompt.trim()) return null;
      const isOpen = rememberCanvas(get);
      const fillId = crypto.randomUUID();
      // Listens before the request is sent, so that no early piece is missed. The events of other
      // fills arrive here too and are told apart by `fillId`.
      const stop = appBridge.aiMusic.onFillStream((event) => {
        const isOwn = event.fillId === fillId && event.type === 'delta';
        if (isOwn && event.accumulated) onStreamDelta?.(event.accumulated);
      });
      try {
        const answer = await appBridge.aiMusic.fill({
          fillId,
          prompt: prompt.trim(),
          chatModel,
          current: node.data,
        });
        // Thrown into the `catch` below, so a refusal and a failed call end the same way: an error
        // on the node and null for the caller.
        if (!answer.success) throw new Error(answer.error);
        if (isOpen()) {
          // A field that was "A" at the start and is "B" now keeps "B", even if the draft brings
          // "C"; a field still at "A" becomes "C".
          const written = untouchedFields(answer.draft, node.data, findNode(nodeId)?.data);
          const patch = { ...written, errorMessage: undefined };
          // It takes the place of what the user may have written before.
          get().editWithUndo(({ nodes, edges }) => ({
            nodes: mapNodes(nodes, (other) => (other.id === nodeId ? patchData(other, patch) : other)),
            edges,
          }));
        }
        // The caller gets the whole draft, even when the canvas has changed or some fields were
        // left alone.
        return answer.draft;
      } catch (error) {
        const errorMessage = messageOf(error, t('canvas.aiImage.error'));
        if (isOpen()) get().patchNodeData(nodeId, { errorMessage });
        return null;
      } finally {
        stop();
      }
    },
  };

  /** For a canvas that closes: nobody waits for the answers any more. */
  function endPromptWork(): void {
    for (const { clientRequestId } of Object.values(get().quorvelEnhanceByNodeId)) cancel(clientRequestId);
  }
  return { verbs, endPromptWork };
}

/**
 * Logs a failure instead of throwing it, which is why callers may leave the promise unawaited.
 */
async function cancel(clientRequestId: string): Promise<void> {
  await appBridge.quorvel
    .cancelEnhance({ clientRequestId })
    .catch((error) => console.error('[canvas] Rewriting not cancelled:', error));
}
