/*
 * Holds one zustand store per platform, which carries a user from readiness check through
 * collecting and choosing to the download. Actions call the platform's bridge, and the bridge
 * answers twice: through the returned promise, and through progress and end events that `heard`
 * and `ended` write into the state. Events are matched to the job by its id; those that come
 * before the id is known wait in `early` and are replayed. The stores live outside React, so a job
 * goes on being followed while its platform is not shown.
 */
import { create, type StoreApi, type UseBoundStore } from 'zustand';
import { ipcFail } from '../../../bridge';
import {
  COLLECT_JOB_ID,
  type CollectJobEnd,
  type CollectJobProgress,
  type CollectJobResult,
  DOUYIN_LIVE_ROOM,
  type DouyinItem,
  SOCIAL_PLATFORMS,
  type SocialPlatform,
  type SocialPosts,
} from '../../../common/collectors';
import { t } from '../../language';
import { latestOnly, pickFolder } from '../../stores';
import { COLLECTOR_BRIDGES, type CollectorBridge } from './collectorBridges';
import type { CollectStoreStatus } from './collectProgress';
import { COLLECT_TABS, type CollectInputs } from './collectTabs';
import { explainCollectError } from './explainCollectError';
import { toPreview } from './socialPreviews';

/**
 * A post of whichever platform; each store holds those of one platform only.
 */
type Post = SocialPosts[SocialPlatform];

/** The last download: it stays in sight when the next posts are chosen. */
interface CollectJob {
  /** Unknown until the start is answered. */
  id?: string;
  /** The posts in their order. */
  ids: readonly string[];
  directory: string;
  progress?: CollectJobProgress;
  /**
   * While the job runs, what it has reached so far; after the end, the final result.
   */
  result?: CollectJobResult;
  /**
   * From the request to cancel until the job reports its end.
   */
  isStopping?: boolean;
}

export interface CollectStore {
  ready: boolean;
  readyMessage: string | null;
  /** The user's browser can be reached; he is not signed in to the platform there. */
  needsSignIn: boolean;
  /** The first answer is not there yet. */
  isChecking: boolean;
  status: CollectStoreStatus;
  activeTab: string;
  inputs: CollectInputs;
  includeComments: boolean;
  items: readonly Post[];
  /**
   * Ids as `toPreview` gives them, the same that cards and jobs use.
   */
  selectedIds: ReadonlySet<string>;
  /** While posts are being found. */
  progress: CollectJobProgress | null;
  job: CollectJob | null;
  error: string | null;
  /** Links that could not be resolved, beside those that could. */
  collectErrors: string | null;

  checkReady(): Promise<void>;
  setActiveTab(tab: string): void;
  setInput(input: keyof CollectInputs, text: string): void;
  setIncludeComments(include: boolean): void;
  collect(): Promise<void>;
  toggleItem(id: string): void;
  selectAll(): void;
  deselectAll(): void;
  startDownload(): Promise<void>;
  cancelDownload(): Promise<void>;
  /** What was typed stays. */
  reset(): void;
}

const EMPTY: CollectInputs = {
  links: '',
  profile: '',
  keyword: '',
  album: '',
  mix: '',
  folder: '',
  live: '',
};
/**
 * Both the initial state and what `reset` restores. Inputs, tab and readiness are missing on
 * purpose of `reset`, which leaves them alone. The empty `Set` is shared by the stores, so a
 * selection must be replaced and not changed in place.
 */
const NO_POSTS = {
  status: 'idle',
  items: [],
  selectedIds: new Set<string>(),
  progress: null,
  job: null,
  error: null,
  collectErrors: null,
} satisfies Partial<CollectStore>;
/**
 * Platforms for which an empty list is an error. The others go to `preview` without items, and the
 * grid says that nothing was found.
 */
const NOTHING_FOUND: Partial<Record<SocialPlatform, string>> = {
  channels: 'socialCollect.errors.noLinks',
  kuaishou: 'socialCollect.errors.noLinks',
  bilibili: 'socialCollect.errors.noVideos',
};
/**
 * The limit for tabs that set none of their own.
 */
const MOST_POSTS = 50;

/**
 * The variables before `create` belong to one store but not to its state: changing them renders
 * nothing.
 */
function createCollectStore<P extends SocialPlatform>(platform: P): UseBoundStore<StoreApi<CollectStore>> {
  const begin = latestOnly();
  const idOf = (post: Post) => toPreview[platform](post as never).id;
  let bridge: CollectorBridge<P> | undefined;
  /** A job may tell of itself before its id is known here. */
  const early = new Map<string, { progress?: CollectJobProgress; end?: CollectJobEnd }>();

  return create<CollectStore>((set, get) => {
    /** From the first use on it listens for as long as the page lives, whichever platform is in sight. */
    function open(): CollectorBridge<P> {
      // Registering the listeners twice would handle each event twice.
      if (bridge) return bridge;
      bridge = COLLECTOR_BRIDGES[platform]() as CollectorBridge<P>;
      bridge.onProgress(heard);
      bridge.onComplete(ended);
      return bridge;
    }

    // Sorts a message by its job id: the search under way, the current download, or a job not
    // known yet.
    function heard(progress: CollectJobProgress): void {
      const { status, job } = get();
      if (progress.jobId === COLLECT_JOB_ID) {
        // A message that arrives after the search has ended is dropped.
        if (status === 'collecting') set({ progress });
      } else if (job?.id === progress.jobId) {
        // A message without `soFar` must not wipe out the result already known.
        set({ job: { ...job, progress, result: progress.soFar ?? job.result } });
      } else {
        // The spread keeps an end that may have come first; of several messages the latest
        // remains.
        early.set(progress.jobId, { ...early.get(progress.jobId), progress });
      }
    }

    function ended(end: CollectJobEnd): void {
      const { job } = get();
      if (job?.id !== end.jobId) {
        early.set(end.jobId, { ...early.get(end.jobId), end });
        return;
      }
      const { success, downloaded } = end.result;
      const { key } = SOCIAL_PLATFORMS[platform];
      const done = new Set(downloaded.map((post) => post[key]));
      // A job with nothing downloaded is an error, unless the user was stopping it. After an
      // incomplete job the downloaded posts leave the selection: from `a`, `b`, `c` with `a` done,
      // `b` and `c` remain.
      set(({ selectedIds }) => ({
        status: success || downloaded.length > 0 || job.isStopping ? 'done' : 'error',
        job: { ...job, result: end.result, isStopping: false },
        // What is missing can be fetched with one more press.
        ...(!success && { selectedIds: new Set([...selectedIds].filter((id) => !done.has(id))) }),
      }));
    }

    // Shared by post downloads and live recordings. `start` is a callback because the folder must
    // be known first; `failure` is the text key used when the error explains nothing.
    async function download(
      ids: string[],
      failure: string,
      start: (directory: string) => ReturnType<CollectorBridge['start']>,
    ): Promise<void> {
      open();
      // Closing the folder dialog brings this status back. The previous job is untouched until a
      // folder is chosen, so its outcome stays too.
      const before = get().status;
      set({ status: 'picking-directory', error: null });
      const directory = await pickFolder().catch(() => undefined);
      if (!directory) return set({ status: before });
      // The job has no id yet, so events that arrive during the next `await` go into `early`.
      set({ status: 'downloading', job: { ids, directory } });
      // A rejected call is turned into a failed answer, and one branch below handles both.
      const answer = await start(directory).catch((error) => ipcFail(String(error)));
      if (!answer.success || !answer.data) {
        const error = answer.success ? '' : answer.error;
        return set({ status: 'error', job: null, error: explainCollectError(error) || t(failure) });
      }
      const { jobId } = answer.data;
      // The id must be in the state before the replay, as `heard` and `ended` compare against it.
      // Nothing is awaited from here on, so no event can slip in between.
      set({ job: { ids, directory, id: jobId } });
      const { progress, end } = early.get(jobId) ?? {};
      early.clear();
      // Progress before the end: the other way round, its `soFar` would replace the final result.
      if (progress) heard(progress);
      if (end) ended(end);
    }

    return {
      ready: false,
      readyMessage: null,
      needsSignIn: false,
      isChecking: false,
      activeTab: COLLECT_TABS[platform][0]!.id,
      inputs: EMPTY,
      includeComments: true,
      ...NO_POSTS,

      async checkReady() {
        // Mounting and window focus can start checks that overlap.
        const isLast = begin();
        set({ isChecking: true });
        const answer = await open()
          .checkReady()
          .catch((error) => ipcFail(String(error)));
        // An outdated answer leaves `isChecking` alone, because the newer check is still to clear
        // it.
        if (!isLast()) return;
        const { ready = false, message, needsSignIn = false, job } = (answer.success && answer.data) || {};
        // The window was closed while it ran.
        if (job && !get().job) {
          // Takes up a job only if this store has none, so a repeated check does not overwrite the
          // one being followed.
          const { jobId: id, directory, progress } = job;
          // The posts of that job are not known here, hence no ids; their states come from the
          // result alone.
          set({ status: 'downloading', job: { id, ids: [], directory, progress, result: progress?.soFar } });
          // The end may have been heard before this answer, and it can be applied only now that
          // the job is set.
          const { end } = early.get(id) ?? {};
          if (end) ended(end);
        }
        const failed = answer.success ? undefined : answer.error || t('socialCollect.errors.notChecked');
        set({ isChecking: false, ready, needsSignIn, readyMessage: message ?? failed ?? null });
      },

      setActiveTab: (activeTab) => set({ activeTab, error: null }),
      setInput: (input, text) => set(({ inputs }) => ({ inputs: { ...inputs, [input]: text } })),
      setIncludeComments: (includeComments) => set({ includeComments }),

      async collect() {
        const { activeTab, inputs } = get();
        const tab = COLLECT_TABS[platform].find(({ id }) => id === activeTab)!;
        // Items and job stay for now: if the search fails, the earlier posts are still there.
        set({ status: 'collecting', error: null, collectErrors: null, progress: null });
        const request = { ...tab.request(inputs), limit: tab.limit ?? MOST_POSTS };
        const answer = await open()
          .collect(request as never)
          .catch((error) => ipcFail(String(error)));
        if (!answer.success || !answer.data) {
          const error = answer.success ? '' : answer.error;
          const reason = explainCollectError(error) || t('socialCollect.errors.notCollected');
          return set({ status: 'error', progress: null, error: reason });
        }
        const { items, failed = [] } = answer.data;
        const collectErrors = failed.map(({ link, error }) => `${link}: ${error}`).join('\n') || null;
        const nothing = NOTHING_FOUND[platform];
        // For example, Bilibili with no items and one broken link: the status is `error`, the
        // link's failure becomes the main message, and `collectErrors` is cleared so that it does
        // not appear twice.
        const isEmpty = items.length === 0 && nothing;
        // A new list drops the last job, whose states belong to the old posts, and starts with
        // each post selected.
        set({
          status: isEmpty ? 'error' : 'preview',
          error: isEmpty ? (collectErrors ?? t(nothing)) : null,
          collectErrors: isEmpty ? null : collectErrors,
          progress: null,
          job: null,
          items,
          selectedIds: new Set(items.map(idOf)),
        });
      },

      toggleItem: (id) =>
        set(({ selectedIds }) => {
          // A copy, since subscribers notice a change by the new reference.
          const next = new Set(selectedIds);
          // `delete` returns false when the id was not selected, and then it is added.
          if (!next.delete(id)) next.add(id);
          return { selectedIds: next };
        }),
      selectAll: () => set(({ items }) => ({ selectedIds: new Set(items.map(idOf)) })),
      deselectAll: () => set({ selectedIds: new Set() }),

      async startDownload() {
        const { activeTab, inputs, includeComments, items, selectedIds } = get();
        if (platform === 'douyin' && activeTab === 'live') {
          const [room] = items as readonly DouyinItem[];
          // The room that was found comes first, then the id within a typed link, then the typed
          // text itself.
          const webRid = room?.webRid ?? DOUYIN_LIVE_ROOM.exec(inputs.live)?.[1] ?? inputs.live.trim();
          if (!webRid) return set({ error: t('socialCollect.errors.noRoom') });
          // A recording is a job with a single entry. Without a found room, its number serves as
          // the id.
          return download([room?.awemeId ?? webRid], 'socialCollect.errors.notRecorded', (directory) =>
            appBridge.douyinDownload.startLive({
              webRid,
              title: room?.title,
              destination: { type: 'user-directory', directory },
            }),
          );
        }
        // Filtering `items` keeps the order of the grid, whatever order the user clicked in.
        // `postStates` relies on it when it compares a post's position with `current`.
        const selected = items.filter((post) => selectedIds.has(idOf(post)));
        if (selected.length === 0) return set({ error: t(`socialCollect.errors.choose.${platform}`) });
        const more = { mode: activeTab, includeComments };
        return download(selected.map(idOf), 'socialCollect.errors.notStarted', (directory) =>
          open().start(selected as SocialPosts[P][], directory, more),
        );
      },

      async cancelDownload() {
        const { job } = get();
        // Before the start is answered there is no id to cancel by. The second condition stops a
        // repeated request.
        if (!job?.id || job.isStopping) return;
        // Set before the call, so the button goes at once. `ended` clears it and takes it as a
        // sign that an empty result is no error.
        set({ job: { ...job, isStopping: true } });
        await open()
          .cancel({ jobId: job.id })
          .catch(() => undefined);
      },

      reset: () => set(NO_POSTS),
    };
  });
}

export const useXhsDownloadStore = createCollectStore('xhs');
export const useDouyinDownloadStore = createCollectStore('douyin');
export const useChannelsDownloadStore = createCollectStore('channels');
export const useKuaishouDownloadStore = createCollectStore('kuaishou');
export const useBilibiliDownloadStore = createCollectStore('bilibili');

/**
 * The values are hooks. Their shape is the same for each platform, so a component may switch from
 * one to another between renders without upsetting React's hook order.
 */
export const COLLECT_STORES: Record<SocialPlatform, UseBoundStore<StoreApi<CollectStore>>> = {
  xhs: useXhsDownloadStore,
  douyin: useDouyinDownloadStore,
  channels: useChannelsDownloadStore,
  kuaishou: useKuaishouDownloadStore,
  bilibili: useBilibiliDownloadStore,
};
