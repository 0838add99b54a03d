import type { AgentStatusSnapshot, ProjectRunState } from '../../common/chat';
import type { IpcResult } from '../envelope';

export interface ActivityRequests {
  /** Asking once also makes the window a receiver of "agent:onStatusChange". */
  'agent:getStatus': { ask: undefined; answer: IpcResult<AgentStatusSnapshot> };
  'chat:getProjectRunStates': { ask: undefined; answer: IpcResult<{ states: ProjectRunState[] }> };
  /** The project whose replies stream to the windows in full, and that needs no desktop notices. */
  'chat:setForegroundProject': {
    ask: { projectId: string | null };
    answer: IpcResult<{ projectId: string | null }>;
  };
}
