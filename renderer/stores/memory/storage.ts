/*
 * Holds the storage figures of the memory store and the clean-ups that change them. Two scans fill
 * the figures through `loadInto`: one gives the breakdown together with the cache figures inside
 * it, the other gives the orphan data. An unforced load does nothing when its figures are there or
 * on their way. The clean-ups run through `cleanUp`, which keeps their loading and error fields,
 * and they scan again by force, as the old figures would otherwise stop the scan.
 */
import type {
  OrphanDataStats,
  StorageBreakdown,
  WorkflowSnapshotCleanupRequest,
  ZeravurarusCacheCleanupRequest,
  ZeravurarusCacheStats,
} from '../../../bridge';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';
import { type MemorySlice, tellFailure } from './slice';
import type { MemoryStore } from './useMemoryStore';

interface Loading {
  /** Scans again, also when there are figures. */
  force?: boolean;
}

/** The errors of scans and clean-ups stand apart: a card tells what became of its own press. */
export interface StorageArea {
  /**
   * Null until a scan has succeeded; the loaders take a value here as a reason not to scan again.
   */
  storageBreakdown: StorageBreakdown | null;
  storageBreakdownLoading: boolean;
  storageBreakdownError: string | null;
  orphanDataStats: OrphanDataStats | null;
  orphanDataLoading: boolean;
  orphanDataError: string | null;
  orphanCleanupLoading: boolean;
  orphanCleanupError: string | null;
  zeravurarusCacheStats: ZeravurarusCacheStats | null;
  /**
   * Follows `storageBreakdownLoading`, since the cache figures have no scan of their own.
   */
  zeravurarusCacheLoading: boolean;
  zeravurarusCacheError: string | null;
  zeravurarusCleanupLoading: boolean;
  zeravurarusCleanupError: string | null;
  workflowSnapshotCleanupLoading: boolean;
  workflowSnapshotCleanupError: string | null;

  loadStorageBreakdown(options?: Loading): Promise<void>;
  loadOrphanDataStats(options?: Loading): Promise<void>;
  loadZeravurarusCacheStats(options?: Loading): Promise<void>;
  /** After a change of the storage: figures that were shown, or are to come, are wrong by now. */
  renewFigures(): void;
  /** The clean-ups answer whether they succeeded, when the new figures are there. */
  cleanupOrphanData(): Promise<boolean>;
  cleanupZeravurarusCache(scope: ZeravurarusCacheCleanupRequest['scope']): Promise<boolean>;
  cleanupWorkflowSnapshots(request: WorkflowSnapshotCleanupRequest): Promise<boolean>;
}

export const storageArea: MemorySlice<StorageArea> = (set, get) => {
  // Runs `work` between two settings of the named fields. A throw becomes the error text and the
  // answer false, so callers need no catch of their own. The type lets any field of the area
  // through, so `loading` and `error` must be named as a pair of the same clean-up.
  async function cleanUp(
    progress: { loading: keyof StorageArea; error: keyof StorageArea },
    fallback: string,
    work: () => Promise<unknown>,
  ): Promise<boolean> {
    const tell = (isLoading: boolean, error: string | null) =>
      set({ [progress.loading]: isLoading, [progress.error]: error });
    // Takes away the error of the last try before anything is awaited, so a second press does not
    // show the old one.
    tell(true, null);
    try {
      // `work` includes the new scans, so the loading field stays true until they are over too.
      await work();
      tell(false, null);
      return true;
    } catch (failure) {
      tell(false, tellFailure(failure, fallback));
      return false;
    }
  }

  return {
    storageBreakdown: null,
    storageBreakdownLoading: false,
    storageBreakdownError: null,
    orphanDataStats: null,
    orphanDataLoading: false,
    orphanDataError: null,
    orphanCleanupLoading: false,
    orphanCleanupError: null,
    zeravurarusCacheStats: null,
    zeravurarusCacheLoading: false,
    zeravurarusCacheError: null,
    zeravurarusCleanupLoading: false,
    zeravurarusCleanupError: null,
    workflowSnapshotCleanupLoading: false,
    workflowSnapshotCleanupError: null,

    async loadStorageBreakdown({ force = false } = {}) {
      const { storageBreakdown, storageBreakdownLoading } = get();
      // Of two calls made together the second returns at once and does not wait for the figures.
      // Without the loading check both would scan.
      if (!force && (storageBreakdown || storageBreakdownLoading)) return;
      set({ zeravurarusCacheLoading: true, zeravurarusCacheError: null });
      await loadInto<MemoryStore, StorageBreakdown>(
        set,
        { loading: 'storageBreakdownLoading', error: 'storageBreakdownError' },
        appBridge.memory.getStorageBreakdown(),
        'Failed to load storage breakdown',
        (breakdown) => ({
          storageBreakdown: breakdown,
          zeravurarusCacheStats: breakdown.zeravurarusCache,
        }),
      );
      // The outcome is read back from the store and copied, so the cache fields say the same as
      // those of the scan, error included.
      const { storageBreakdownLoading: isLoading, storageBreakdownError: error } = get();
      set({ zeravurarusCacheLoading: isLoading, zeravurarusCacheError: error });
    },
    async loadOrphanDataStats({ force = false } = {}) {
      const { orphanDataStats, orphanDataLoading } = get();
      if (!force && (orphanDataStats || orphanDataLoading)) return;
      await loadInto<MemoryStore, OrphanDataStats>(
        set,
        { loading: 'orphanDataLoading', error: 'orphanDataError' },
        appBridge.memory.getOrphanDataStats(),
        'Failed to load orphan data stats',
        (stats) => ({ orphanDataStats: stats }),
      );
    },
    /** They come with the storage scan. */
    async loadZeravurarusCacheStats({ force = false } = {}) {
      const { zeravurarusCacheLoading, zeravurarusCacheStats, storageBreakdown } = get();
      // The area's own figures come first: after a cache clean-up they are set before the new
      // breakdown arrives.
      const known = zeravurarusCacheStats ?? storageBreakdown?.zeravurarusCache;
      if (force || (!zeravurarusCacheLoading && !known)) return get().loadStorageBreakdown({ force });
      // Reached without force when figures are known or a scan is running. In the second case
      // nothing is set, as the scan brings them.
      if (known && !zeravurarusCacheLoading) set({ zeravurarusCacheStats: known });
    },

    renewFigures() {
      const { storageBreakdown, storageBreakdownLoading, orphanDataStats, orphanDataLoading } = get();
      // Figures that nobody asked for are not scanned here. Force is needed because the very
      // condition that leads here would make a plain load return.
      if (storageBreakdown || storageBreakdownLoading) void get().loadStorageBreakdown({ force: true });
      if (orphanDataStats || orphanDataLoading) void get().loadOrphanDataStats({ force: true });
    },

    cleanupOrphanData: () =>
      cleanUp(
        { loading: 'orphanCleanupLoading', error: 'orphanCleanupError' },
        'Failed to cleanup orphan data',
        async () => {
          const answer = await appBridge.memory.cleanupOrphanData();
          // Some projects may have gone all the same.
          if (!answer.success) get().renewFigures();
          // Throws on a refused answer, which ends the work and hands the reason to `cleanUp`. The
          // renewal above must therefore come before it.
          dataOf(answer, 'Failed to cleanup orphan data');
          const { loadOrphanDataStats, loadStorageBreakdown } = get();
          const { loadDiagnosticInfo, loadSessionThreads, loadAll } = get();
          // The lists of threads and projects may name what was just removed, so they are read
          // again beside the figures. The clean-up ends with the slowest of the five.
          await Promise.all([
            loadOrphanDataStats({ force: true }),
            loadStorageBreakdown({ force: true }),
            loadDiagnosticInfo(),
            loadSessionThreads(),
            loadAll(),
          ]);
        },
      ),
    cleanupZeravurarusCache: (scope) =>
      cleanUp(
        { loading: 'zeravurarusCleanupLoading', error: 'zeravurarusCleanupError' },
        'Failed to cleanup ZeravUrarus cache',
        async () => {
          const answer = await appBridge.memory.cleanupZeravurarusCache({ scope });
          // Shows the figures measured after the clean-up at once, while the longer scan is still
          // to come.
          set({ zeravurarusCacheStats: dataOf(answer, 'Failed to cleanup ZeravUrarus cache').after });
          await get().loadStorageBreakdown({ force: true });
        },
      ),
    cleanupWorkflowSnapshots: (request) =>
      cleanUp(
        { loading: 'workflowSnapshotCleanupLoading', error: 'workflowSnapshotCleanupError' },
        'Failed to cleanup workflow snapshots',
        async () => {
          const answer = await appBridge.memory.cleanupWorkflowSnapshots(request);
          // Called for its throw alone: a refusal must not go on to the scan.
          dataOf(answer, 'Failed to cleanup workflow snapshots');
          await get().loadStorageBreakdown({ force: true });
        },
      ),
  };
};
