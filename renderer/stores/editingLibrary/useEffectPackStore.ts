import { create } from 'zustand';
import type { EffectPack, EffectPackCategory } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';

interface EffectPackStore {
  /** In their order. They stay while others are on their way, or cannot be had. */
  effectPacks: EffectPack[];
  loading: boolean;
  error: string | null;
  /** Never fails: `error` says what went wrong. */
  listEffectPacks(category?: EffectPackCategory): Promise<void>;
  /** Has the hosted catalog copied; answers its length. Throws when it cannot be read. */
  syncEffectPackCatalog(): Promise<number>;
}

/** The effects for captions, for all screens of the window. */
export const useEffectPackStore = create<EffectPackStore>((set) => ({
  effectPacks: [],
  loading: false,
  error: null,
  async listEffectPacks(category) {
    set({ loading: true, error: null });
    try {
      const answer = await appBridge.effectPackCatalog.list(category && { category });
      if (!answer.success) throw new Error(answer.error);
      set({ effectPacks: answer.entries, loading: false });
    } catch (error) {
      set({ loading: false, error: messageOf(error, 'list failed') });
    }
  },
  async syncEffectPackCatalog() {
    const answer = await appBridge.effectPackCatalog.sync();
    if (!answer.success) throw new Error(answer.error || 'sync failed');
    return answer.count;
  },
}));
