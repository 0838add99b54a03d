import type { ZeravuraruLintResult } from '../../common/compositions';
import type { IpcResult } from '../envelope';

/** The composition of a project, or of one of its episodes. */
interface Workspace {
  projectId: string;
  episodeId?: string;
}

export interface CompositionRequests {
  'zeravuraru:lint': { ask: Workspace; answer: IpcResult<ZeravuraruLintResult> };
  'zeravuraru:enqueueRender': {
    ask: Workspace & { fps?: number; quality?: string; format?: string };
    answer: IpcResult<{ taskId: string }>;
  };
  'zeravuraru:studio:open': { ask: Workspace; answer: IpcResult<{ port: number }> };
  'zeravuraru:studio:close': { ask: Workspace; answer: IpcResult<{ closed: true }> };
}
