import type { PlaceFields } from '../project';

/** An agent is given work by the orchestrator, or is done with it; on "chat:supervisorStream". */
export interface SupervisorStreamEvent extends PlaceFields {
  /** The chat the user wrote in. */
  stageId: string;
  runId: string;
  type: 'delegation';
  delegationPayload: DelegationPayload;
}

/** `agentId` is the key under which the orchestrator delegated: "viralWriter". */
export type DelegationPayload =
  | { agentId: string; status: 'start' }
  /** `result` is the beginning of what the delegation came to. */
  | { agentId: string; status: 'complete'; outcome: 'success' | 'failed'; result: string };
