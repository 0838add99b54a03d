import type { Canvas, CanvasTemplateSummary } from '../../common/canvas';
import type { IpcFlat, IpcResult } from '../envelope';

export interface CanvasShareCategory {
  id: number;
  name: string;
  sortOrder: number;
}

export interface CanvasShareRequest {
  projectId: string;
  /** Of a series: the one whose canvas is meant. */
  episodeId?: string;
  title: string;
  categoryId: number;
  /** A picture or film of a project, by its stored address. */
  coverAssetUrl: string;
  coverMediaType: 'image' | 'video';
}

export interface CanvasShareRequests {
  'canvasShare:listCategories': { ask: undefined; answer: IpcResult<CanvasShareCategory[]> };
  /** Those that the review has let through, featured ones first. Pages begin with 0; `ids` asks for these alone. */
  'canvasShare:listApproved': {
    ask: { page?: number; pageSize?: number; categoryId?: number; ids?: string[] } | undefined;
    answer: IpcFlat<{ items: CanvasTemplateSummary[]; total: number }>;
  };
  /** The newest first, whatever their review has said. */
  'canvasShare:listMine': { ask: undefined; answer: IpcResult<CanvasTemplateSummary[]> };
  /** The canvas in normal form; its media can be loaded for an hour. */
  'canvasShare:getDetail': { ask: string; answer: IpcFlat<{ summary: CanvasTemplateSummary } & Canvas> };
  'canvasShare:submit': { ask: CanvasShareRequest; answer: IpcFlat<{ shareId: string }> };
  /** A medium from the web that the page itself may not read. */
  'canvasShare:fetchArrayBuffer': { ask: string; answer: IpcResult<Uint8Array> };
}
