/*
 * Gives the download bridges of all platforms one shape, so that a caller can collect posts and
 * start a job without knowing whose they are. Each entry spreads the platform's own bridge and
 * replaces only what differs. The items that collect answers are handed back to start, whose jobId
 * is what cancel takes.
 */
import type { AnswerOf } from '../../../bridge';
import type {
  CollectJobEnd,
  CollectJobProgress,
  CollectRequests,
  SocialPlatform,
  SocialPosts,
} from '../../../common/collectors';

/**
 * Even a success may come without data.
 */
type Answer<Data> = Promise<{ success: true; data?: Data } | { success: false; error: string }>;

/** The collectors of all platforms, asked alike. */
export interface CollectorBridge<P extends SocialPlatform = SocialPlatform> {
  checkReady(): Promise<AnswerOf<'xhs-download:checkReady'>>;
  collect(
    request: CollectRequests[P],
  ): Answer<{ items: SocialPosts[P][]; failed?: { link: string; error: string }[] }>;
  start(
    items: SocialPosts[P][],
    directory: string,
    more: { mode: string; includeComments: boolean },
  ): Answer<{
    jobId: string;
  }>;
  cancel(job: { jobId: string }): Promise<unknown>;
  onProgress(listener: (progress: CollectJobProgress) => void): () => void;
  onComplete(listener: (end: CollectJobEnd) => void): () => void;
}

const to = (directory: string) => ({ type: 'user-directory' as const, directory });

/**
 * Functions, so that appBridge is read when a bridge is asked for, not when the module loads.
 */
export const COLLECTOR_BRIDGES: { [P in SocialPlatform]: () => CollectorBridge<P> } = {
  xhs: () => ({
    ...appBridge.xhsDownload,
    async collect(request) {
      const answer = await appBridge.xhsDownload.collect(request);
      // Renames notes to items. Missing data stays missing, and a failure passes through
      // unchanged.
      return answer.success ? { ...answer, data: answer.data && { items: answer.data.notes } } : answer;
    },
    start: (notes, directory) => appBridge.xhsDownload.start({ notes, destination: to(directory) }),
  }),
  douyin: () => ({
    ...appBridge.douyinDownload,
    // Here mode and includeComments are passed on; the other platforms ignore the third argument.
    start: (items, directory, more) =>
      appBridge.douyinDownload.start({ items, destination: to(directory), ...more }),
  }),
  channels: () => ({
    ...appBridge.channelsDownload,
    start: (items, directory) => appBridge.channelsDownload.start({ items, destination: to(directory) }),
  }),
  kuaishou: () => ({
    ...appBridge.ksDownload,
    start: (items, directory) => appBridge.ksDownload.start({ items, destination: to(directory) }),
  }),
  bilibili: () => ({
    ...appBridge.biliDownload,
    start: (items, directory) => appBridge.biliDownload.start({ items, destination: to(directory) }),
  }),
};
