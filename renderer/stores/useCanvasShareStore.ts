import { create } from 'zustand';
import type { CanvasTemplateSummary } from '../../common/canvas';
import { loadInto } from './loadInto';
import { onAccountChange } from './projects/onAccountChange';

interface CanvasShareStore {
  /** What the signed-in user has shared, the newest first. */
  mineItems: CanvasTemplateSummary[];
  loading: boolean;
  error: string | null;
  listMine(): Promise<void>;
}

/** Canvases that users share with each other as templates. */
export const useCanvasShareStore = create<CanvasShareStore>((set) => ({
  mineItems: [],
  loading: false,
  error: null,
  listMine: () =>
    loadInto(
      set,
      { loading: 'loading', error: 'error' },
      appBridge.canvasShare.listMine(),
      'Failed to load shares',
      (mineItems) => ({ mineItems }),
    ),
}));

onAccountChange(() => useCanvasShareStore.setState({ mineItems: [], error: null }));
