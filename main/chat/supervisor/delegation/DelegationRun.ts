import type { WordChange } from '../../../../common/canvas';
import type {
  DelegationPayload,
  PhaseMilestone,
  StageApprovalAnswer,
  StageApprovalRequest,
} from '../../../../common/chat';
import { PLAN_PRIMITIVES, type PlanPrimitiveId } from '../../../../common/storyboard';
import type { WorkflowRunSummary } from '../../../../common/workflow';
import type { DelegationProof } from '../../../tools';
import type { UserWords } from '../../sessions/readUserWords';
import type { DelegationStreamBridge } from '../DelegationStreamBridge';
import type { PlanCoordinator } from '../PlanCoordinator';
import type { KnownFiles } from '../planOrigins';
import type { SupervisorProgressTracker } from '../SupervisorProgressTracker';

/** What the delegations of one run share. It lives as long as the run. */
export interface DelegationRun {
  readonly projectId: string;
  /** The episode the run began with; it keeps it, whatever the user opens meanwhile, until he drops it. */
  episodeId?: string;
  /** A short drama is planned as a whole: no episode is worked on, and its writers are free of the chain. */
  isWholeSeries: boolean;
  /** What the run was begun with, in the user's own words; the broken-off request, where it goes on with one. */
  readonly userMessage: string;
  /** The reply that the run writes. What the user is asked meanwhile, he answers there. */
  readonly replyId: string;
  /** Keys of the agents that the user's message names. */
  readonly mentionedAgents: ReadonlySet<string>;
  /** The user only wants something looked up. */
  readonly isResearchOnly: boolean;
  /** The canvas holds media and no plan: the orchestrator has the tool to change them. */
  readonly hasSingleMedia: boolean;
  /** Skills that the user has activated for his message. */
  readonly activeSkills: readonly string[];
  readonly signal: AbortSignal;
  readonly plan: PlanCoordinator;
  readonly bridge: DelegationStreamBridge;
  readonly tracker: SupervisorProgressTracker;

  /** Refused requests count too. */
  attempts: number;
  /** Delegations at work, by tool call. */
  readonly begun: Map<string, BegunDelegation>;
  /** Steps that failed in this run and are to be continued. */
  readonly retries: Map<PlanPrimitiveId, { reason: string; feedback: string; rest?: number }>;
  readonly changes: Map<PlanPrimitiveId, StepChanges>;
  /** The step that failed for the last time: the run ends with it. */
  failedStep?: PlanPrimitiveId;
  /** The user has stopped the plan without saying how it goes on. */
  isOnHold: boolean;
  /** The plan is complete, and the orchestrator has not had its last word on it. */
  summaryDue: boolean;

  /** Tells every window. */
  tell(runId: string, payload: DelegationPayload): void;
  setActiveAgent(agentKey: string): void;
  /** Shows a line of progress in the reply. */
  showMilestone(milestone: PhaseMilestone): void;
  approveStage(request: Omit<StageApprovalRequest, 'streamId'>): Promise<StageApprovalAnswer>;
  /** What the user has said in the talk. */
  readWords(): Promise<UserWords[]>;
  /** The workflow runs of the project, the last changed first. */
  listRuns(): Promise<WorkflowRunSummary[]>;
  /** A report on the canvas for the orchestrator, empty when all is well. */
  checkCanvas(): Promise<string>;
}

/** Steps that plan a whole series as well as a single episode. */
export const SERIES_WRITERS: readonly string[] = ['viralWriter', 'promptMaster'];

export interface BegunDelegation {
  agentKey: string;
  /** Hash of the step's file when the agent began, if the file was good then. */
  goodFileHash?: string;
  /** The canvas when its agent began, and what the user had changed on it. */
  canvas?: { nodes: unknown[]; userWords: WordChange[] };
  /**
   * Of an editor: remembers that the cut holds what the canvas held when he began; answers what an unchanged
   * page has not followed.
   */
  keepCut?(): Promise<string[]>;
  /** Of an editor: the film's page when he began. */
  page?: string;
  /** Of a step of the plan: the files that it is made from. */
  known?: KnownFiles;
}

/** How a finished step came to be changed in this run. */
export interface StepChanges {
  /** Reopened because the orchestrator asked; the user's own wishes are not counted. */
  reopened: number;
  /** The user wants a change that has not come yet. */
  isWanted: boolean;
  /** Attempts that were given back because the user had to decide something first. */
  returned: number;
  /** Of a step outside the chain, which counts its own. */
  failures: number;
}

export function changesOf(run: DelegationRun, primitive: PlanPrimitiveId): StepChanges {
  const known = run.changes.get(primitive);
  if (known) return known;
  const changes = { reopened: 0, isWanted: false, returned: 0, failures: 0 };
  run.changes.set(primitive, changes);
  return changes;
}

/** Lets a finished step be done again; what failed before does not bear on it. */
export function reopenStep(run: DelegationRun, primitive: PlanPrimitiveId): void {
  run.plan.reopen(primitive);
  run.retries.delete(primitive);
  changesOf(run, primitive).isWanted = true;
}

/** Why a step is to be continued whose agent has said something, and written nothing. */
export const NOT_WRITTEN = 'missing';
/** A part of its work is there, or kept: the next attempt goes on from it. */
export const NOT_FINISHED = 'cut';

/**
 * The first step that has a fault to mend, or that the user wants changed. One whose agent only talked is none: it may
 * have asked something, and the user should hear it.
 */
export function findUnfinishedStep({ retries, changes }: DelegationRun): PlanPrimitiveId | undefined {
  const isFaulty = (step: PlanPrimitiveId) => (retries.get(step)?.reason ?? NOT_WRITTEN) !== NOT_WRITTEN;
  return PLAN_PRIMITIVES.find((step) => isFaulty(step) || changes.get(step)?.isWanted);
}

/** So often may a step stop to have the user asked. */
const MOST_FREE_STOPS = 2;

/** The user has answered a question: a step that wrote nothing before it was waiting for him, and has not failed. */
export function returnAttempts(run: DelegationRun): void {
  // An agent at work has asked for itself.
  if (run.begun.size > 0) return;
  for (const [step, { reason }] of run.retries) {
    const changes = changesOf(run, step);
    if (reason !== NOT_WRITTEN || changes.returned >= MOST_FREE_STOPS) continue;
    changes.returned += 1;
    if (isInChain(run, step)) run.plan.returnAttempt(step);
    else changes.failures -= 1;
  }
}

/** Whether the step belongs to the run's chain. The research of a series stands beside it. */
export function isInChain(run: DelegationRun, primitive: PlanPrimitiveId): boolean {
  return run.plan.requiredPrimitives.includes(primitive);
}

/** What a delegation has come to. */
export type DelegationVerdict = {
  /** For the windows, and for the record of a failure. */
  text: string;
  /** For the orchestrator. */
  feedback?: string;
  /** The agent has written nothing. */
  isUnchanged?: boolean;
} & ({ outcome: 'success'; proof?: DelegationProof } | { outcome: 'failed' });

export function failed(text: string, feedback: string | undefined = text): DelegationVerdict {
  return { outcome: 'failed', text, feedback };
}
