import {
  isAiNodeType,
  mapNodes,
  mergeCanvases,
  type NodeResult,
  refitExpandedGroups,
  serializeCanvasDocument,
  settleGenerating,
  withTaskResult,
} from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { useToastStore } from '../../widgets';
import { CanvasFile, type CanvasNews, inTurn } from './CanvasFile';
import { type CanvasPlace, type FileVerbs, NO_CANVAS, type StoreAccess } from './canvasFacts';
import { findBusyNodes, followJobs } from './followJobs';
import type { InputSync } from './InputSync';

const SAVE_AFTER_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;

/** What the other verbs need of the file. */
export interface OpenCanvas {
  /** Saves in a moment, when no further edit comes. */
  saveSoon(): void;
  /** Frees the nodes that wait for a job which nobody works on. */
  freeLostNodes(): Promise<void>;
}

/** What the window itself has under way for nodes. */
export interface CanvasWork {
  /** Whether the order of this node is still being made. */
  isOrdering(place: CanvasPlace, nodeId: string): boolean;
  /** The canvas closes: nobody waits for the rewritten prompts any more. */
  endPromptWork(): void;
}

/**
 * The open canvas and its file. Agents, finished jobs and other windows write that file too: what they change comes
 * into the nodes at once, and no save takes it back.
 */
export function createFileVerbs(
  { get, set }: StoreAccess,
  inputs: InputSync,
  { isOrdering, endPromptWork }: CanvasWork,
): FileVerbs & OpenCanvas {
  let file: CanvasFile | undefined;
  let stopListening = () => {};
  let saveTimer: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  let isReadDue = false;
  /** Canvases that were closed with edits which are not in their files yet. */
  const left = new Map<CanvasFile, string>();

  const currentText = () => serializeCanvasDocument(get().nodes, get().edges);
  const isLoaded = () => file !== undefined && get().loadedProjectId !== null;

  function open(place: CanvasPlace): CanvasFile {
    const own = new CanvasFile(place);
    file = own;
    const stops = [
      appBridge.file.onFileChanged(['canvas'], ({ projectId }) => {
        if (projectId === place.projectId) readAgain().catch(() => undefined);
      }),
      followJobs(place, { began: markNode, ended: endNode }),
    ];
    stopListening = () => {
      for (const stop of stops) stop();
    };
    return own;
  }

  function leave(): void {
    clearTimeout(saveTimer);
    endPromptWork();
    stopListening();
    stopListening = () => {};
    if (file && isLoaded() && get().isDirty) void saveLeft(file, currentText());
    file = undefined;
  }

  /** Until it is done. A save that comes late does no harm: it is merged. */
  async function saveLeft(own: CanvasFile, text: string, attempt = 1): Promise<void> {
    left.set(own, text);
    try {
      await inTurn(() => own.save(text));
      left.delete(own);
    } catch (error) {
      console.error('[canvas] Not saved yet:', own.place, error);
      setTimeout(() => void saveLeft(own, text, attempt + 1), pauseAfter(attempt));
    }
  }

  async function load(own: CanvasFile): Promise<void> {
    set({ loading: true, error: null });
    try {
      const { hasFile, news } = await inTurn(() => own.read());
      if (own !== file) return;
      const { projectId, episodeId } = own.place;
      if (news) take(news);
      set({ loadedProjectId: projectId, loadedEpisodeId: episodeId, hasCanvasFile: hasFile, loading: false });
      await freeLostNodes();
    } catch (error) {
      // Nothing is open now, so nothing can be written over the file.
      if (own === file) set({ loading: false, error: messageOf(error, t('canvas.unreadable')) });
    }
  }

  /** What others have changed comes into the open canvas; edits that are not saved yet stay. */
  async function readAgain(): Promise<void> {
    if (isReadDue) return;
    isReadDue = true;
    try {
      await inTurn(async () => {
        isReadDue = false;
        const own = file;
        if (!own || !isLoaded()) return;
        const { hasFile, news } = await own.read();
        if (own !== file) return;
        if (news) take(news);
        if (hasFile !== get().hasCanvasFile) set({ hasCanvasFile: hasFile });
      });
    } catch (error) {
      // The window still holds all that the file has held.
      console.warn('[canvas] Not read again:', error);
      throw error;
    }
  }

  function take({ before, now }: CanvasNews): void {
    const { nodes, edges, selectedNodeId, selectedShotId } = get();
    const merged = mergeCanvases(inputs.fill(before), { nodes, edges }, inputs.fill(now));
    // Before the first draw the frames in the file are better than a guess.
    const isDrawn = nodes.some(({ type, measured }) => measured && type !== 'nodeGroup');
    const holdsShot = merged.nodes.some(
      ({ type, data }) =>
        type === 'storyboard' && (data.shots as { id: string }[]).some(({ id }) => id === selectedShotId),
    );
    set({
      nodes: isDrawn ? refitExpandedGroups(merged.nodes) : merged.nodes,
      edges: merged.edges,
      selectedNodeId: merged.nodes.some(({ id }) => id === selectedNodeId) ? selectedNodeId : null,
      selectedShotId: holdsShot ? selectedShotId : null,
    });
    inputs.update();
  }

  function saveNow(): Promise<boolean> {
    return inTurn(async () => {
      const own = file;
      if (!own || !isLoaded()) return false;
      clearTimeout(saveTimer);
      if (!get().isDirty) {
        set({ saveStatus: 'saved' });
        return true;
      }
      const { changeVersion } = get();
      set({ saving: true, saveStatus: 'idle' });
      try {
        const news = await own.save(currentText());
        if (own !== file) return true;
        failures = 0;
        if (news) take(news);
        const isDirty = get().changeVersion !== changeVersion;
        set({ hasCanvasFile: true, saving: false, saveStatus: 'saved', isDirty });
        if (isDirty) saveSoon();
        return true;
      } catch (error) {
        console.error('[canvas] Not saved:', own.place, error);
        if (own !== file) return false;
        failures += 1;
        set({ saving: false, saveStatus: 'error' });
        saveSoon(pauseAfter(failures));
        return false;
      }
    });
  }

  function saveSoon(pause = SAVE_AFTER_MS): void {
    clearTimeout(saveTimer);
    saveTimer = setTimeout(() => void saveNow(), pause);
  }

  function markNode(nodeId: string): void {
    const nodes = mapNodes(get().nodes, (node) => {
      const isWaiting = node.id !== nodeId || !isAiNodeType(node.type) || node.data.status === 'generating';
      if (isWaiting) return node;
      return { ...node, data: { ...node.data, status: 'generating', errorMessage: undefined } };
    });
    if (nodes !== get().nodes) set({ nodes });
  }

  /** The main process writes the same into the file. Only a node that waits for its job takes its result. */
  function endNode(nodeId: string, result: NodeResult): void {
    const change = (node: Parameters<typeof withTaskResult>[0]) =>
      node.data.status === 'generating' ? withTaskResult(node, result) : node;
    file?.hear({ nodeId, change });
    const nodes = mapNodes(get().nodes, (node) => (node.id === nodeId ? change(node) : node));
    if (nodes === get().nodes) return;
    set({ nodes });
    inputs.update();
  }

  async function freeLostNodes(): Promise<void> {
    const own = file;
    if (!own || !get().nodes.some(({ data }) => data.status === 'generating')) return;
    const busy = await findBusyNodes(own.place);
    if (!busy || own !== file) return;
    set({
      nodes: settleGenerating(get().nodes, (nodeId) => busy.has(nodeId) || isOrdering(own.place, nodeId)),
    });
  }

  // Whatever waits for its turn would never get it.
  globalThis.addEventListener?.('pagehide', () => {
    if (file && isLoaded() && get().isDirty) file.saveLast(currentText());
    for (const [own, text] of left) own.saveLast(text);
  });

  return {
    saveSoon,
    freeLostNodes,
    async loadCanvas(projectId, episodeId) {
      const isOpen = file?.place.projectId === projectId && file.place.episodeId === episodeId;
      if (isOpen && get().loading) return;
      if (isOpen && isLoaded()) {
        await readAgain().catch(() => undefined);
        return;
      }
      leave();
      inputs.forgetLengths();
      set({ ...NO_CANVAS, saving: false, saveStatus: 'idle' });
      await load(open({ projectId, ...(episodeId && { episodeId }) }));
    },
    async refreshCanvas() {
      if (!file) return;
      if (!isLoaded()) return load(file);
      inputs.forgetLengths();
      if (get().isDirty) await saveNow();
      try {
        await readAgain();
        await freeLostNodes();
      } catch (error) {
        const message = messageOf(error, t('canvas.unreadable'));
        useToastStore.getState().addToast({ message });
      }
    },
    saveCanvas: saveNow,
    resetCanvas() {
      leave();
      set({ ...NO_CANVAS, loading: false, saving: false });
    },
    clearSaveStatus: () => set({ saveStatus: 'idle' }),
  };
}

const pauseAfter = (failures: number) => Math.min(LONGEST_PAUSE_MS, SAVE_AFTER_MS * 2 ** (failures - 1));
