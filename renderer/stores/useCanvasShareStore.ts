import { create } from 'zustand';
import type { CanvasTemplateSummary } from '../../common/canvas';
import { dataOf, messageOf } from './dataOf';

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
  async listMine() {
    set({ loading: true, error: null });
    const fallback = 'Failed to load shares';
    try {
      set({ mineItems: dataOf(await appBridge.canvasShare.listMine(), fallback) });
    } catch (error) {
      set({ error: messageOf(error, fallback) });
    } finally {
      set({ loading: false });
    }
  },
}));
