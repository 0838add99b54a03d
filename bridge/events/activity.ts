import type { ProjectRunState } from '../../common/chat';

export interface ActivityEvents {
  'agent:onStatusChange': { type: string; agentId: string; message?: string; timestamp: string };
  'chat:projectRunStateChanged': { projectId: string; state: ProjectRunState };
}
