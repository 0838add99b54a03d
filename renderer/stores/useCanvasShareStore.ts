/*
 * Keeps the template categories, the signed-in user's own shares and the progress of a share under
 * way. Both lists are fetched through `loadInto`, each with its own pair of loading and error
 * fields, so the two can be shown apart. Looking up a template and sharing a canvas throw instead
 * of filling an error field, so their callers have to catch. When the account changes, the user's
 * own list and its error are dropped.
 */
import { create } from 'zustand';
import type { CanvasShareCategory, CanvasShareProgress, CanvasShareRequest } from '../../bridge';
import type { Canvas, CanvasTemplateSummary } from '../../common/canvas';
import { t } from '../language';
import { loadInto } from './loadInto';
import { onAccountChange } from './projects/onAccountChange';

interface CanvasShareStore {
  categories: CanvasShareCategory[];
  categoriesLoading: boolean;
  categoriesError: string | null;
  /** What the signed-in user has shared, the newest first. */
  mineItems: CanvasTemplateSummary[];
  loading: boolean;
  error: string | null;
  /** While this window shares a canvas. */
  shareProgress: CanvasShareProgress | null;

  listCategories(): Promise<void>;
  listMine(): Promise<void>;
  /** Throws the reason. */
  getTemplateDetail(shareId: string): Promise<{ summary: CanvasTemplateSummary } & Canvas>;
  /** Ends once the share waits for its review. Throws the reason. */
  shareCanvas(request: CanvasShareRequest): Promise<void>;
}

/** Canvases that users share with each other as templates; `useMarketTemplates` lists those of everybody. */
export const useCanvasShareStore = create<CanvasShareStore>((set) => ({
  categories: [],
  categoriesLoading: false,
  categoriesError: null,
  mineItems: [],
  loading: false,
  error: null,
  shareProgress: null,

  listCategories: () =>
    loadInto(
      set,
      { loading: 'categoriesLoading', error: 'categoriesError' },
      appBridge.canvasShare.listCategories(),
      'Failed to load categories',
      (categories) => ({ categories }),
    ),
  listMine: () =>
    loadInto(
      set,
      { loading: 'loading', error: 'error' },
      appBridge.canvasShare.listMine(),
      'Failed to load shares',
      (mineItems) => ({ mineItems }),
    ),
  async getTemplateDetail(shareId) {
    const answer = await appBridge.canvasShare.getDetail(shareId);
    if (!answer.success) throw new Error(answer.error);
    return answer;
  },

  async shareCanvas(request) {
    // Set before anything is asked, so that the store already shows a share under way when the
    // first report has yet to come.
    set({ shareProgress: { phase: 'scanning', current: 0, total: 1 } });
    // Listening starts before the request, or early reports would be missed. Each report replaces
    // the whole progress.
    const stopListening = appBridge.canvasShare.onProgress((shareProgress) => set({ shareProgress }));
    try {
      const answer = await appBridge.canvasShare.submit(request);
      // `||` also puts the translated text in place of an empty reason.
      if (!answer.success) throw new Error(answer.error || t('canvas.share.submitFailed'));
    } finally {
      // The listener goes first: a report after the reset would leave a progress that nothing
      // clears.
      stopListening();
      set({ shareProgress: null });
    }
  },
}));

// The categories stay, as they are not a list of the user's own.
onAccountChange(() => useCanvasShareStore.setState({ mineItems: [], error: null }));
