import type { ZeravuraruLintResult } from '../../common/compositions';
import type { IpcResult } from '../envelope';

/** The composition of a project, or of one of its episodes. */
interface Workspace {
  projectId: string;
  episodeId?: string;
}

interface RenderWish extends Workspace {
  fps?: number;
  /** "draft", "standard" or "high". */
  quality?: string;
  /** "mp4", "webm", "mov" or "png-sequence". */
  format?: string;
}

export interface CompositionRequests {
  /** Answers when the film is there; `size` in bytes. */
  'zeravuraru:render': {
    ask: RenderWish;
    answer: IpcResult<{ output: string; duration: number; size: number }>;
  };
  'zeravuraru:cancel': { ask: unknown; answer: IpcResult<{ cancelled: true }> };
  'zeravuraru:lint': { ask: Workspace; answer: IpcResult<ZeravuraruLintResult> };
  'zeravuraru:enqueueRender': { ask: RenderWish; answer: IpcResult<{ taskId: string }> };
  'zeravuraru:studio:open': { ask: Workspace; answer: IpcResult<{ port: number }> };
  'zeravuraru:studio:close': { ask: Workspace; answer: IpcResult<{ closed: true }> };
}
