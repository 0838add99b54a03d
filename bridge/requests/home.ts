import type { Announcement, HomeBanner } from '../../common/home';
import type { IpcResult } from '../envelope';

export interface HomeRequests {
  /** What to announce at this start, in order. */
  'announcement:getActive': { ask: undefined; answer: IpcResult<Announcement[]> };
  'homeBanner:getActive': { ask: undefined; answer: IpcResult<HomeBanner[]> };
}
