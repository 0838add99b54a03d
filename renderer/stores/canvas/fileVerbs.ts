import {
  type CanvasNode,
  findWish,
  mapNodes,
  mergeOpenCanvases,
  type NodeResult,
  readOpenCanvas,
  refitExpandedGroups,
  serializeCanvasDocument,
  settleGenerating,
  takesResult,
  withKnownSizes,
  withTaskResult,
} from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import type { PlaceFields } from '../../../common/project';
import { t } from '../../language';
import { useToastStore } from '../../widgets';
import { CanvasFile, type CanvasNews, inTurn } from './CanvasFile';
import { type FileVerbs, NO_CANVAS, type StoreAccess } from './canvasFacts';
import { findBusyNodes, findLastResults, followJobs } from './followJobs';
import type { InputSync } from './InputSync';

const SAVE_AFTER_MS = 2000;
/** Who types steadily is saved all the same. */
const LONGEST_UNSAVED_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;
/** For a canvas that is closed. */
const ATTEMPTS = 12;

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
  isOrdering(place: PlaceFields, nodeId: string): boolean;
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
  /** Of the oldest edit that no save has taken up. */
  let unsavedSince: number | undefined;
  let failures = 0;
  /** One that has not begun yet tells of all that has happened until then. */
  let dueRead: Promise<void> | undefined;
  /** Canvases that were closed with edits which are not in their files yet. */
  const left = new Map<CanvasFile, string>();

  const currentText = () => serializeCanvasDocument(get().nodes, get().edges);
  const isLoaded = () => file !== undefined && get().loadedProjectId !== null;

  function open(own: CanvasFile): void {
    const { place } = own;
    file = own;
    unsavedSince = undefined;
    failures = 0;
    const stops = [
      appBridge.file.onFileChanged(['canvas'], ({ projectId }) => {
        if (projectId !== place.projectId) return;
        // Somebody may have repaired it.
        if (get().error !== null) void load(own);
        else void lookAgain();
      }),
      followJobs(place, endNode),
    ];
    stopListening = () => {
      for (const stop of stops) stop();
    };
  }

  function leave(): void {
    clearTimeout(saveTimer);
    endPromptWork();
    stopListening();
    stopListening = () => {};
    if (file && isLoaded() && get().isDirty) {
      const text = currentText();
      left.set(file, text);
      void saveLeft(file, text);
    }
    file = undefined;
  }

  /** Tries until it is done or the canvas is open again, or for some minutes: the project may be gone. */
  async function saveLeft(own: CanvasFile, text: string, attempt = 1): Promise<void> {
    try {
      await inTurn(async () => {
        if (left.get(own) === text) await own.save(text);
      });
      if (left.get(own) === text) left.delete(own);
    } catch (error) {
      console.error('[canvas] Not saved yet:', own.place, error);
      if (attempt < ATTEMPTS) setTimeout(() => void saveLeft(own, text, attempt + 1), pauseAfter(attempt));
    }
  }

  /** Goes on where the canvas was left, with the edits that have not come into the file. */
  async function resume(own: CanvasFile, text: string): Promise<void> {
    left.delete(own);
    open(own);
    const { projectId, episodeId } = own.place;
    const isDirty = { isDirty: true, changeVersion: get().changeVersion + 1 };
    const { nodes, edges } = readOpenCanvas(text);
    set({
      nodes: withKnownSizes(nodes),
      edges,
      ...isDirty,
      loadedProjectId: projectId,
      loadedEpisodeId: episodeId,
    });
    await lookAgain();
  }

  async function load(own: CanvasFile): Promise<void> {
    set({ loading: true, error: null });
    try {
      const { hasFile, news } = await inTurn(() => own.read());
      if (own !== file) return;
      const { projectId, episodeId } = own.place;
      if (news) take(own, news);
      set({ loadedProjectId: projectId, loadedEpisodeId: episodeId, hasCanvasFile: hasFile, loading: false });
      await freeLostNodes();
    } catch (error) {
      // Nothing is open now, so nothing can be written over the file.
      if (own === file) set({ loading: false, error: messageOf(error, t('canvas.unreadable')) });
    }
  }

  /** What others have changed comes into the open canvas; edits that are not saved yet stay. */
  function readAgain(): Promise<void> {
    dueRead ??= inTurn(async () => {
      dueRead = undefined;
      const own = file;
      if (!own || !isLoaded()) return;
      const { hasFile, news } = await own.read();
      if (own !== file) return;
      if (news) take(own, news);
      if (hasFile !== get().hasCanvasFile) set({ hasCanvasFile: hasFile });
    });
    return dueRead;
  }

  /** An older file, or that of another machine, tells of jobs that nobody here works on. */
  async function lookAgain(): Promise<void> {
    await readAgain().catch(stayAsKnown);
    await freeLostNodes();
  }

  function take(own: CanvasFile, { before, now, content }: CanvasNews): void {
    own.know(content);
    const { nodes, edges, selectedShotId } = get();
    const merged = mergeOpenCanvases(inputs.fill(before), { nodes, edges }, inputs.fill(now));
    const sized = withKnownSizes(merged.nodes);
    // Before the first draw the frames in the file are better than a guess.
    const isDrawn =
      nodes.length > 0 && nodes.every(({ parentId, hidden, measured }) => !parentId || hidden || measured);
    const holdsShot = merged.nodes.some(
      ({ type, data }) =>
        type === 'storyboard' && (data.shots as { id: string }[]).some(({ id }) => id === selectedShotId),
    );
    set({
      nodes: isDrawn ? refitExpandedGroups(sized) : sized,
      edges: merged.edges,
      selectedShotId: holdsShot ? selectedShotId : null,
    });
    if (isLoaded()) showWish(nodes);
    inputs.update();
  }

  /** Who looks at the canvas while the director adds something there need not search for it. */
  function showWish(before: readonly CanvasNode[]): void {
    const there = new Set(before.map(({ id }) => id));
    const wish = findWish(get().nodes.filter(({ id }) => !there.has(id)));
    if (!wish) return;
    const canvasFocusSeq = get().canvasFocusSeq + 1;
    set({ canvasFocusNodeId: wish.id, canvasFocusSeq, canvasFocusMove: 'reveal' });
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
      unsavedSince = undefined;
      set({ saving: true, saveStatus: 'idle' });
      try {
        const news = await own.save(currentText());
        if (own !== file) return true;
        failures = 0;
        if (news) take(own, news);
        const isDirty = get().changeVersion !== changeVersion;
        set({ hasCanvasFile: true, saving: false, saveStatus: 'saved', saveError: null, isDirty });
        if (isDirty) saveSoon();
        return true;
      } catch (error) {
        console.error('[canvas] Not saved:', own.place, error);
        if (own !== file) return false;
        failures += 1;
        set({ saving: false, saveStatus: 'error', saveError: messageOf(error, t('common.saveFailed')) });
        saveSoon(pauseAfter(failures));
        return false;
      }
    });
  }

  function saveSoon(pause = SAVE_AFTER_MS): void {
    clearTimeout(saveTimer);
    unsavedSince ??= Date.now();
    // After a failure the next edit would else try again at once.
    const longest = failures > 0 ? pause : Math.max(0, unsavedSince + LONGEST_UNSAVED_MS - Date.now());
    saveTimer = setTimeout(() => void saveNow(), Math.min(pause, longest));
  }

  /** The main process writes the same into the file. */
  function endNode(nodeId: string, result: NodeResult): void {
    const change = (node: CanvasNode) => (takesResult(node, result) ? withTaskResult(node, result) : node);
    const nodes = mapNodes(get().nodes, (node) => (node.id === nodeId ? change(node) : node));
    // Else the file tells: it may have gone another way.
    if (nodes === get().nodes) return;
    file?.hear({ nodeId, change });
    set({ nodes });
    inputs.update();
  }

  async function freeLostNodes(): Promise<void> {
    const own = file;
    if (!own) return;
    const isLost = ({ id, data }: CanvasNode) => data.status === 'generating' && !isOrdering(own.place, id);
    // Those of this moment: a job that begins while the queue answers is not in its answer.
    const doubtful = new Set(
      get()
        .nodes.filter(isLost)
        .map(({ id }) => id),
    );
    if (doubtful.size === 0) return;
    const busy = await findBusyNodes(own.place);
    const isFree = (nodeId: string) => doubtful.has(nodeId) && !busy?.has(nodeId);
    if (!busy || ![...doubtful].some(isFree)) return;
    const results = await findLastResults(own.place);
    if (own !== file) return;
    const settled = settleGenerating(get().nodes, (nodeId) => !isFree(nodeId));
    const withResult = (node: CanvasNode) => {
      const { status, orderedFrom, madeBy } = node.data;
      const result = isFree(node.id) ? results.get(node.id) : undefined;
      // What it has made before counts as made from what it was before, and would be ordered once more.
      const isNews = status === 'idle' || (orderedFrom && result?.madeBy !== madeBy);
      return result && isNews ? withTaskResult(node, result) : node;
    };
    set({ nodes: mapNodes(settled, withResult) });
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
      const isOf = ({ place }: CanvasFile) => place.projectId === projectId && place.episodeId === episodeId;
      const isOpen = file !== undefined && isOf(file);
      if (isOpen && get().loading) return;
      if (isOpen && isLoaded()) return lookAgain();
      leave();
      inputs.forgetLengths();
      set({ ...NO_CANVAS, loading: false, saving: false, saveStatus: 'idle' });
      const unsaved = [...left].find(([own]) => isOf(own));
      if (unsaved) return resume(...unsaved);
      const own = new CanvasFile({ projectId, episodeId });
      open(own);
      await load(own);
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
    clearSaveStatus() {
      // Until a save succeeds there is something that only this window holds.
      if (failures === 0) set({ saveStatus: 'idle' });
    },
  };
}

/** The window still holds all that the file has held. */
const stayAsKnown = (error: unknown) => console.warn('[canvas] Not read again:', error);

const pauseAfter = (failures: number) => Math.min(LONGEST_PAUSE_MS, SAVE_AFTER_MS * 2 ** (failures - 1));
