import type { CollectJobEnd, CollectJobProgress } from '../../common/collectors';

type CollectorFamily<Name extends string> = Record<`${Name}:onProgress`, CollectJobProgress> &
  Record<`${Name}:onComplete`, CollectJobEnd>;

/** Told to the window that has asked for the work. */
export interface CollectorEvents
  extends CollectorFamily<'xhs-download'>,
    CollectorFamily<'douyin-download'>,
    CollectorFamily<'channels-download'>,
    CollectorFamily<'ks-download'>,
    CollectorFamily<'bili-download'> {}
