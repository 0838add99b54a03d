import type { IpcResult } from '../envelope';

/** Pictures, films and sounds of the web that texts and canvases name. */
export interface WebMediaRequests {
  /** From these hosts they load by themselves; ".example.com" stands for all below it. */
  'webMedia:listHosts': { ask: undefined; answer: IpcResult<string[]> };
  /** The user has asked for these media: their hosts are allowed for good. */
  'webMedia:allow': { ask: string[]; answer: IpcResult<string[]> };
}
