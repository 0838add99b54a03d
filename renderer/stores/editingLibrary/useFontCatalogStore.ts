import { create } from 'zustand';
import type { FontCatalogEntry, GlyphCheckResult } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { latestOnly } from '../latestOnly';

interface FontCatalogStore {
  entries: FontCatalogEntry[];
  loading: boolean;
  syncing: boolean;
  /** Why the list could not be had, or not be brought up to date. */
  error: string | null;
  /** By font id: those whose full package is on its way, and why others did not come. */
  downloads: Readonly<Record<string, { state: 'running' } | { state: 'failed'; reason: string }>>;
  glyphCheck: GlyphCheckResult | null;
  glyphChecking: boolean;
  glyphError: string | null;
  /** Never fails: `error` says what went wrong. Does nothing while it is at work. */
  loadFonts(): Promise<void>;
  /** Has the hosted catalog copied, and lists it. Throws what `error` says. */
  refreshFonts(): Promise<void>;
  /** Fetches a font with all its characters. Never fails: `downloads` says what went wrong. */
  downloadFullFont(fontId: string): Promise<void>;
  /** Which characters the shipped fonts lack; nothing when that cannot be found out. */
  checkGlyphs(text: string, fontId?: string): Promise<GlyphCheckResult | undefined>;
}

const beginGlyphCheck = latestOnly();

/** The fonts for captions, for all screens of the window. */
export const useFontCatalogStore = create<FontCatalogStore>((set, get) => {
  async function list(): Promise<void> {
    const answer = await appBridge.fontCatalog.list();
    if (!answer.success) throw new Error(answer.error || 'Failed to load font catalog');
    set({ entries: answer.entries });
  }

  return {
    entries: [],
    loading: false,
    syncing: false,
    error: null,
    downloads: {},
    glyphCheck: null,
    glyphChecking: false,
    glyphError: null,
    async loadFonts() {
      if (get().loading) return;
      set({ loading: true, error: null });
      await list().catch((error) => set({ error: messageOf(error, 'Failed to load font catalog') }));
      set({ loading: false });
    },
    async refreshFonts() {
      set({ syncing: true, error: null });
      try {
        const answer = await appBridge.fontCatalog.sync();
        if (!answer.success) throw new Error(answer.error || 'Failed to sync font catalog');
        await list();
      } catch (error) {
        set({ error: messageOf(error, 'Failed to sync font catalog') });
        throw error;
      } finally {
        set({ syncing: false });
      }
    },
    async downloadFullFont(fontId) {
      if (get().downloads[fontId]?.state === 'running') return;
      set(({ downloads }) => ({ downloads: { ...downloads, [fontId]: { state: 'running' } } }));
      try {
        const answer = await appBridge.fontCatalog.downloadFull({ fontId });
        if (!answer.success) throw new Error(answer.error);
        // A list that is on its way may have been made before the font was there.
        await list().catch(() => {});
        set(({ entries, downloads: { [fontId]: _, ...downloads } }) => ({
          downloads,
          entries: entries.map((entry) =>
            entry.fontId === fontId ? { ...entry, fullFontInstalled: true } : entry,
          ),
        }));
      } catch (error) {
        const reason = messageOf(error, 'Download failed');
        set(({ downloads }) => ({ downloads: { ...downloads, [fontId]: { state: 'failed', reason } } }));
      }
    },
    async checkGlyphs(text, fontId) {
      const isLast = beginGlyphCheck();
      set({ glyphChecking: true, glyphCheck: null, glyphError: null });
      try {
        const answer = await appBridge.fontCatalog.checkGlyphs({ text, fontId });
        if (!answer.success) throw new Error(answer.error);
        if (isLast()) set({ glyphCheck: answer.result, glyphChecking: false });
        return answer.result;
      } catch (error) {
        const glyphError = messageOf(error, 'Glyph check failed');
        if (isLast()) set({ glyphError, glyphChecking: false });
        return undefined;
      }
    },
  };
});
