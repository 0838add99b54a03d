import { create } from 'zustand';
import { messageOf } from '../../../common/errors';
import { listBundledStyleCatalog, type VisualSpecGalleryEntry } from '../../../common/visualSpec';

interface VisualSpecGallery {
  /** The built-in styles until the gallery has answered. */
  entries: readonly VisualSpecGalleryEntry[];
  loading: boolean;
  error: string | null;
  /** What there was stays when the gallery cannot be read. Ignored while it is being read. */
  load(projectType: string | undefined): Promise<void>;
}

/** Sample pictures and prompt anchors of the visual styles. */
export const useVisualSpecGalleryStore = create<VisualSpecGallery>((set, get) => ({
  entries: listBundledStyleCatalog(),
  loading: false,
  error: null,
  async load(projectType) {
    if (get().loading) return;
    set({ loading: true, error: null });
    const fallback = 'Failed to load visual spec gallery';
    try {
      const answer = await appBridge.visualSpecGallery.list({ projectType });
      if (!answer.success) throw new Error(answer.error || fallback);
      set({ entries: answer.entries });
    } catch (error) {
      set({ error: messageOf(error, fallback) });
    } finally {
      set({ loading: false });
    }
  },
}));
