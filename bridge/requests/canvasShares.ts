import type { CanvasTemplateSummary } from '../../common/canvas';
import type { IpcResult } from '../envelope';

export interface CanvasShareRequests {
  /** The newest first, whatever their review has said. */
  'canvasShare:listMine': { ask: undefined; answer: IpcResult<CanvasTemplateSummary[]> };
}
