import type { Announcement, HomeBanner } from '../../common/home';
import type { PromptGalleryItem } from '../../common/prompts';
import type { IpcResult } from '../envelope';

export interface HomeRequests {
  /** What to announce at this start, in order. */
  'announcement:getActive': { ask: undefined; answer: IpcResult<Announcement[]> };
  'homeBanner:getActive': { ask: undefined; answer: IpcResult<HomeBanner[]> };
  'prompts:getById': { ask: { id: number }; answer: IpcResult<PromptGalleryItem | null> };
}
