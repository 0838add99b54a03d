import { create } from 'zustand';
import { messageOf } from '../../../common/errors';
import { listBundledStyleCatalog, type VisualSpecGalleryEntry } from '../../../common/visualSpec';

interface VisualSpecGallery {
  /** The built-in styles until the gallery has answered. */
  entries: readonly VisualSpecGalleryEntry[];
  loading: boolean;
  syncing: boolean;
  error: string | null;
  /** What there was stays when the gallery cannot be read. Ignored while it is being read. */
  load(projectType: string | undefined): Promise<void>;
  /** Fetches the hosted gallery anew; throws when that fails. */
  sync(projectType: string | undefined): Promise<void>;
}

/** Sample pictures and prompt anchors of the visual styles. */
export const useVisualSpecGalleryStore = create<VisualSpecGallery>((set, get) => ({
  entries: listBundledStyleCatalog(),
  loading: false,
  syncing: false,
  error: null,
  async load(projectType) {
    if (get().loading) return;
    set({ loading: true, error: null });
    try {
      set({ entries: await listVisualSpecGallery(projectType) });
    } catch (error) {
      set({ error: messageOf(error) });
    } finally {
      set({ loading: false });
    }
  },
  async sync(projectType) {
    set({ syncing: true, error: null });
    try {
      const answer = await appBridge.visualSpecGallery.sync();
      if (!answer.success) throw new Error(answer.error || 'Failed to sync visual spec gallery');
      set({ entries: await listVisualSpecGallery(projectType) });
    } catch (error) {
      set({ error: messageOf(error) });
      throw error;
    } finally {
      set({ syncing: false });
    }
  },
}));

async function listVisualSpecGallery(projectType: string | undefined): Promise<VisualSpecGalleryEntry[]> {
  const answer = await appBridge.visualSpecGallery.list({ projectType });
  if (!answer.success) throw new Error(answer.error || 'Failed to load visual spec gallery');
  return answer.entries;
}
