import type {
  ChannelsItem,
  CollectDestination,
  CollectReadiness,
  CollectRequests,
  SocialPlatform,
  SocialPosts,
} from '../../common/collectors';
import type { IpcResult } from '../envelope';

/** What every collector is asked. */
type CollectorFamily<Name extends string, P extends SocialPlatform, Collected, Start> = Record<
  `${Name}:checkReady`,
  { ask: undefined; answer: IpcResult<CollectReadiness> }
> &
  Record<`${Name}:collect`, { ask: CollectRequests[P]; answer: IpcResult<Collected> }> &
  Record<
    `${Name}:start`,
    { ask: Start & { destination: CollectDestination }; answer: IpcResult<{ jobId: string }> }
  > &
  Record<`${Name}:cancel`, { ask: { jobId: string }; answer: IpcResult<{ cancelled: true }> }>;

interface Items<P extends SocialPlatform> {
  items: SocialPosts[P][];
}

type Notes = { notes: SocialPosts['xhs'][] };
type DouyinStart = Items<'douyin'> & { mode?: string; includeComments?: boolean };

export interface CollectorRequests
  extends CollectorFamily<'xhs-download', 'xhs', Notes, Notes>,
    CollectorFamily<'douyin-download', 'douyin', Items<'douyin'>, DouyinStart>,
    CollectorFamily<'channels-download', 'channels', ChannelsCollectResult, Items<'channels'>>,
    CollectorFamily<'ks-download', 'kuaishou', Items<'kuaishou'>, Items<'kuaishou'>>,
    CollectorFamily<'bili-download', 'bilibili', Items<'bilibili'>, Items<'bilibili'>> {
  'douyin-download:startLive': {
    ask: { webRid: string; title?: string; destination: CollectDestination };
    answer: IpcResult<{ jobId: string }>;
  };
}

export interface ChannelsCollectResult {
  items: ChannelsItem[];
  /** Links that could not be resolved. */
  failed: { link: string; error: string }[];
}
