import type { PlaceFields } from '../project';

/** What the orchestrator does for a project, as every window is told after each change. */
export interface ProjectRunState {
  projectId: string;
  phase: 'idle' | 'running' | 'awaiting_user';
  /** Requests that wait behind the active run. */
  queueLength: number;
  activeMediaTaskCount?: number;
  /** Whether a workflow makes something for it, which no talk needs to wait for. */
  hasWorkflowAtWork?: boolean;
  activeStreamId?: string;
  activeRunId?: string;
  /** The placeholder that the active run's reply fills. */
  activeAssistantMessageId?: string;
  stageId?: string;
  /** The episode that the orchestrator works on, or asks about. Missing for the series as a whole. */
  episodeId?: string;
  awaitingKind?: 'tool' | 'stage' | 'supervisor_suspend';
  updatedAt?: string;
}

/** Which agents run now, and which ended lately, newest first. Times are ISO texts. */
export interface AgentStatusSnapshot {
  runningCount: number;
  runningAgents: RunningAgent[];
  recentCompletions: AgentCompletion[];
}

/** With its place, where it works for one. */
export interface RunningAgent extends Partial<PlaceFields> {
  agentId: string;
  startedAt: string;
}

export interface AgentCompletion extends Partial<PlaceFields> {
  agentId: string;
  status: 'completed' | 'cancelled' | 'error';
  message: string;
  timestamp: string;
}
