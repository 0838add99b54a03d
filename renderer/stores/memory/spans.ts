/*
 * Supplies the part of the memory store that lists, measures and cleans up spans, and switches
 * their recording status. Most loads go through `loadInto`, which sets a loading and an error
 * field and lets only the latest request write. Filter, project and page live in the store, so a
 * setter writes its value first and then calls `loadSpans`, which reads it from there. A cleanup
 * starts fresh loads of the figures it has outdated.
 */
import type {
  SpanCleanupEstimate,
  SpanCleanupRequest,
  SpanCleanupResult,
  SpanEntry,
  SpanProjectBreakdown,
  SpanSummary,
} from '../../../bridge';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';
import { type MemorySlice, tellFailure } from './slice';
import type { MemoryStore } from './useMemoryStore';

/**
 * Sent as the limit beside the bare page number; no offset is worked out here, unlike for table
 * rows.
 */
export const SPANS_PAGE_SIZE = 50;

export interface SpanArea {
  spanStats: SpanSummary | null;
  spanRows: SpanEntry[];
  spanTotal: number;
  /** From 0. */
  spanPage: number;
  /** A type of spans; empty lists all. */
  spanFilter: string;
  spansLoading: boolean;
  spansError: string | null;
  spansExpanded: boolean;
  spanProjectBreakdown: SpanProjectBreakdown | null;
  spanProjectBreakdownLoading: boolean;
  spanProjectBreakdownError: string | null;
  spanCleanupEstimate: SpanCleanupEstimate | null;
  spanCleanupEstimateLoading: boolean;
  spanCleanupEstimateError: string | null;
  spanCleanupLoading: boolean;
  spanCleanupError: string | null;
  /** What these two tell of. */
  spanCleanupRequest: SpanCleanupRequest | null;
  spanBrowseExpanded: boolean;
  /** Empty lists those of all projects. */
  spanBrowseProjectId: string;
  spanProjectsExpanded: boolean;
  /** Null until it was asked for. */
  observabilityEnabled: boolean | null;

  loadSpanStats(): Promise<void>;
  loadSpans(page: number): Promise<void>;
  setSpanFilter(type: string): void;
  loadSpanProjectBreakdown(): Promise<void>;
  estimateSpanCleanup(request: SpanCleanupRequest): Promise<void>;
  /** Answers nothing when it failed; why stands in `spanCleanupError`. */
  cleanupSpans(request: SpanCleanupRequest): Promise<SpanCleanupResult | undefined>;
  loadSpansObservabilityStatus(): Promise<void>;
  /** Throws why it was not changed. */
  setObservabilityEnabled(enabled: boolean): Promise<void>;
  setSpanBrowseExpanded(isOpen: boolean): void;
  setSpanBrowseProjectId(projectId: string): void;
  setSpanProjectsExpanded(isOpen: boolean): void;
  toggleSpansExpanded(): void;
}

export const spanArea: MemorySlice<SpanArea> = (set, get) => ({
  spanStats: null,
  spanRows: [],
  spanTotal: 0,
  spanPage: 0,
  spanFilter: '',
  spansLoading: false,
  spansError: null,
  spansExpanded: false,
  spanProjectBreakdown: null,
  spanProjectBreakdownLoading: false,
  spanProjectBreakdownError: null,
  spanCleanupEstimate: null,
  spanCleanupEstimateLoading: false,
  spanCleanupEstimateError: null,
  spanCleanupLoading: false,
  spanCleanupError: null,
  spanCleanupRequest: null,
  spanBrowseExpanded: false,
  spanBrowseProjectId: '',
  spanProjectsExpanded: false,
  observabilityEnabled: null,

  async loadSpanStats() {
    try {
      const stats = dataOf(await appBridge.memory.getSpanStats(), 'Failed to get span stats');
      // Those of a very large table are not measured here, but by the storage scan.
      const measured = get().storageBreakdown?.memoryDb.categories.find(({ id }) => id === 'spans');
      // A size of 0 counts as unmeasured: 0 from the statistics and 4096 from the scan give 4096,
      // and without a scan it stays 0.
      set({ spanStats: { ...stats, sizeBytes: stats.sizeBytes || measured?.sizeBytes || 0 } });
    } catch (failure) {
      tellFailure(failure, 'Failed to get span stats');
    }
  },
  async loadSpans(page) {
    // Both filters are read at the time of the call, so they must be in the store before it. An
    // empty string is sent as undefined, which means no restriction.
    const { spanFilter, spanBrowseProjectId } = get();
    set({ spanPage: page });
    await loadInto<MemoryStore, { rows: SpanEntry[]; total: number }>(
      set,
      { loading: 'spansLoading', error: 'spansError' },
      appBridge.memory.listSpans({
        filter: spanFilter || undefined,
        projectId: spanBrowseProjectId || undefined,
        page,
        limit: SPANS_PAGE_SIZE,
      }),
      'Failed to list spans',
      ({ rows, total }) => ({ spanRows: rows, spanTotal: total }),
    );
    // `loadInto` does not throw on a failed answer, so the failure is read back from the store.
    // The rows go, while `spanTotal` keeps its last value.
    if (get().spansError) set({ spanRows: [] });
  },
  setSpanFilter(spanFilter) {
    set({ spanFilter });
    // Starts again at the first page, since the old page number may lie past the end of the newly
    // filtered list.
    void get().loadSpans(0);
  },
  // After a failure the last breakdown stays in the store beside the error.
  loadSpanProjectBreakdown: () =>
    loadInto<MemoryStore, SpanProjectBreakdown>(
      set,
      { loading: 'spanProjectBreakdownLoading', error: 'spanProjectBreakdownError' },
      appBridge.memory.getSpanProjectBreakdown(),
      'Failed to load span project breakdown',
      (spanProjectBreakdown) => ({ spanProjectBreakdown }),
    ),
  async estimateSpanCleanup(request) {
    await loadInto<MemoryStore, SpanCleanupEstimate>(
      set,
      { loading: 'spanCleanupEstimateLoading', error: 'spanCleanupEstimateError' },
      appBridge.memory.estimateSpanCleanup(request),
      'Failed to estimate span cleanup',
      (spanCleanupEstimate) => ({ spanCleanupEstimate }),
    );
    // Removes an earlier estimate, which may belong to another request than the one that failed.
    if (get().spanCleanupEstimateError) set({ spanCleanupEstimate: null });
  },
  // Does its own bookkeeping instead of using `loadInto`, because the caller needs the result
  // returned.
  async cleanupSpans(request) {
    // The request is kept after the work ends, so that an error can still be matched to what was
    // asked.
    set({ spanCleanupLoading: true, spanCleanupError: null, spanCleanupRequest: request });
    try {
      const result = dataOf(await appBridge.memory.cleanupSpans(request), 'Failed to cleanup spans');
      const { spanProjectBreakdown, spanBrowseExpanded, loadSpanProjectBreakdown, loadSpans } = get();
      // None of these reloads is awaited, so the result does not wait for them. The breakdown is
      // read again only if it was loaded before, and the rows only while the browser is open.
      void get().loadStorageBreakdown({ force: true });
      if (spanProjectBreakdown) void loadSpanProjectBreakdown();
      if (spanBrowseExpanded) void loadSpans(0);
      set({ spanCleanupLoading: false });
      return result;
    } catch (failure) {
      set({ spanCleanupLoading: false, spanCleanupError: tellFailure(failure, 'Failed to cleanup spans') });
      return undefined;
    }
  },

  async loadSpansObservabilityStatus() {
    try {
      const answer = await appBridge.memory.getObservabilityStatus();
      // A failed read leaves the last known value, or null if there was none.
      set({ observabilityEnabled: dataOf(answer, 'Failed to get observability status').enabled });
    } catch (failure) {
      tellFailure(failure, 'Failed to get observability status');
    }
  },
  async setObservabilityEnabled(enabled) {
    const fallback = 'Failed to set observability';
    try {
      const { success } = dataOf(await appBridge.memory.setObservabilityEnabled({ enabled }), fallback);
      // The answer can arrive well and still carry a refusal in its data. Throwing here sends both
      // kinds of failure through the same catch.
      if (!success) throw new Error(fallback);
      // Set only after the change is confirmed, so a failure leaves the shown state as it was.
      set({ observabilityEnabled: enabled });
    } catch (failure) {
      throw new Error(tellFailure(failure, fallback));
    }
  },

  setSpanBrowseExpanded(spanBrowseExpanded) {
    set({ spanBrowseExpanded });
    // Each opening reads the first page anew; closing keeps the rows in the store.
    if (spanBrowseExpanded) void get().loadSpans(0);
  },
  setSpanBrowseProjectId(spanBrowseProjectId) {
    set({ spanBrowseProjectId });
    void get().loadSpans(0);
  },
  setSpanProjectsExpanded: (spanProjectsExpanded) => set({ spanProjectsExpanded }),
  toggleSpansExpanded: () => set(({ spansExpanded }) => ({ spansExpanded: !spansExpanded })),
});
