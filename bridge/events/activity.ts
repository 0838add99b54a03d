/*
 * Types two channels by their payloads: the status of an agent, and the run state of a project.
 */
import type { ProjectRunState } from '../../common/chat';
import type { PlaceFields } from '../../common/project';

export interface ActivityEvents {
  'agent:onStatusChange': Partial<PlaceFields> & {
    type: string;
    agentId: string;
    message?: string;
    timestamp: string;
  };
  'chat:projectRunStateChanged': { projectId: string; state: ProjectRunState };
}
