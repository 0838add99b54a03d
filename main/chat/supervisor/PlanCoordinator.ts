import type { PlanPrimitiveId } from '../../../common/storyboard';
import { type DelegationProof, isArtifactWriteProof } from '../../tools';

export type PlanStageStatus =
  | 'pending'
  /** Good on disk without this run's doing. */
  | 'baseline_validated'
  | 'running'
  /** A write of this run was accepted. */
  | 'committed'
  | 'validated'
  | 'succeeded'
  | 'retryable_failed'
  | 'fatal_failed'
  | 'aborted';

export interface PlanStageState {
  primitiveId: PlanPrimitiveId;
  status: PlanStageStatus;
  /** Starts since the step was last finished. */
  attempts: number;
  /** Why it failed last. */
  feedback?: string;
  proof?: DelegationProof;
}

export type StartRefusal =
  | 'run aborted'
  | 'plan chain complete'
  | 'out of order'
  | 'already settled'
  | 'already in flight'
  | 'fatal_failed'
  | 'unknown primitive';

export type CanStartResult =
  { allowed: true } | { allowed: false; reason: StartRefusal; expectedPrimitive?: PlanPrimitiveId };

export interface PlanCoordinatorOptions {
  projectId: string;
  /** Stamped into the proofs of what this run writes. */
  planExecutionId: string;
  /** In the order of planning. */
  requiredPrimitives: readonly PlanPrimitiveId[];
  /** Good on disk when the run begins. */
  baseline?: readonly PlanPrimitiveId[];
  maxRetriesPerPrimitive?: number;
}

const IN_FLIGHT: readonly PlanStageStatus[] = ['running', 'committed', 'validated'];
const SETTLED: readonly PlanStageStatus[] = ['baseline_validated', 'succeeded'];

/**
 * Holds one run to the order of planning: which step may start, how often it was tried, and that it is done only when
 * this run's own write was accepted and its file is good.
 */
export class PlanCoordinator {
  readonly projectId: string;
  readonly planExecutionId: string;
  readonly requiredPrimitives: readonly PlanPrimitiveId[];
  readonly maxRetriesPerPrimitive: number;
  private readonly stages = new Map<PlanPrimitiveId, PlanStageState>();
  /** None when the plan is complete. */
  private expectedPrimitive: PlanPrimitiveId | undefined;
  private aborted = false;

  constructor(options: PlanCoordinatorOptions) {
    const { baseline = [], requiredPrimitives } = options;
    this.projectId = options.projectId;
    this.planExecutionId = options.planExecutionId;
    this.requiredPrimitives = requiredPrimitives;
    this.maxRetriesPerPrimitive = options.maxRetriesPerPrimitive ?? 2;
    for (const primitiveId of requiredPrimitives) {
      const status = baseline.includes(primitiveId) ? 'baseline_validated' : 'pending';
      this.stages.set(primitiveId, { primitiveId, status, attempts: 0 });
    }
    this.expectedPrimitive = this.firstUnsettled();
  }

  canStart(primitive: PlanPrimitiveId): CanStartResult {
    const expected = this.expectedPrimitive;
    const refuse = (reason: StartRefusal, expectedPrimitive = expected): CanStartResult => ({
      allowed: false,
      reason,
      expectedPrimitive,
    });
    if (this.aborted) return refuse('run aborted', expected ?? primitive);
    const status = this.stages.get(primitive)?.status;
    if (!expected) {
      // The finished canvas can be worked on further.
      if (primitive !== 'assetGraphBuilder' || !status) return refuse('plan chain complete');
      return IN_FLIGHT.includes(status) ? refuse('already in flight', primitive) : { allowed: true };
    }
    if (!status) return refuse('unknown primitive');
    if (primitive !== expected) return refuse('out of order');
    if (status === 'fatal_failed') return refuse('fatal_failed');
    if (SETTLED.includes(status)) return refuse('already settled');
    return IN_FLIGHT.includes(status) ? refuse('already in flight') : { allowed: true };
  }

  markStarted(primitive: PlanPrimitiveId): void {
    const verdict = this.canStart(primitive);
    if (!verdict.allowed) {
      const { reason, expectedPrimitive } = verdict;
      const expected = expectedPrimitive ? ` (expected ${expectedPrimitive})` : '';
      throw new Error(`cannot start ${primitive}: ${reason}${expected}`);
    }
    // A finished canvas that is worked on further begins to count anew.
    const attempts = this.isSettled(primitive) ? 0 : this.stageOf(primitive).attempts;
    this.stages.set(primitive, { primitiveId: primitive, status: 'running', attempts: attempts + 1 });
  }

  /** A delegation that an earlier process began goes on: it is at work, and no new attempt. */
  restoreRunning(primitive: PlanPrimitiveId): void {
    const { attempts } = this.stageOf(primitive);
    this.stages.set(primitive, {
      primitiveId: primitive,
      status: 'running',
      attempts: Math.max(attempts, 1),
    });
    this.expectedPrimitive = primitive;
  }

  markCommitted(primitive: PlanPrimitiveId, proof: DelegationProof | undefined): void {
    this.assertStatus(primitive, 'running');
    this.assertOwnProof(primitive, proof);
    this.change(primitive, { status: 'committed', proof });
  }

  markValidated(primitive: PlanPrimitiveId): void {
    this.assertOwnProof(primitive, this.assertStatus(primitive, 'committed').proof);
    this.change(primitive, { status: 'validated' });
  }

  markSucceeded(primitive: PlanPrimitiveId): void {
    this.assertOwnProof(primitive, this.assertStatus(primitive, 'validated').proof);
    this.change(primitive, { status: 'succeeded' });
    this.expectedPrimitive = this.firstUnsettled();
  }

  markFailed(primitive: PlanPrimitiveId, feedback: string): void {
    const { status, attempts } = this.stageOf(primitive);
    const mayFail =
      IN_FLIGHT.includes(status) ||
      status === 'retryable_failed' ||
      (status === 'pending' && primitive === this.expectedPrimitive);
    if (!mayFail) throw new Error(`cannot fail ${primitive} from ${status}`);
    const exhausted = attempts >= this.maxRetriesPerPrimitive;
    this.change(primitive, { status: exhausted ? 'fatal_failed' : 'retryable_failed', feedback });
    this.expectedPrimitive = primitive;
  }

  markAborted(primitive: PlanPrimitiveId): void {
    this.aborted = true;
    if (!this.stages.has(primitive)) return;
    this.change(primitive, { status: 'aborted' });
    this.expectedPrimitive = primitive;
  }

  /** The step ended without a write, but its file is good as it stands. */
  settleUnchanged(primitive: PlanPrimitiveId): void {
    this.stageOf(primitive);
    this.change(primitive, { status: 'baseline_validated' });
    this.expectedPrimitive = this.firstUnsettled();
  }

  /** The step stopped to ask the user something: it may start again, and this start does not count. */
  returnAttempt(primitive: PlanPrimitiveId): void {
    const { attempts } = this.stageOf(primitive);
    this.change(primitive, { status: 'retryable_failed', attempts: Math.max(attempts - 1, 0) });
    this.expectedPrimitive = primitive;
  }

  /** Lets a finished step be changed: it comes next, and the steps after it keep what they have. */
  reopen(primitive: PlanPrimitiveId): void {
    this.stageOf(primitive);
    this.stages.set(primitive, { primitiveId: primitive, status: 'pending', attempts: 0 });
    this.expectedPrimitive = primitive;
  }

  isSettled(primitive: PlanPrimitiveId): boolean {
    const status = this.stages.get(primitive)?.status;
    return status !== undefined && SETTLED.includes(status);
  }

  /** The finished steps that build on this one. The research of a series is none of a single episode's steps. */
  settledAfter(primitive: PlanPrimitiveId): PlanPrimitiveId[] {
    const at = this.requiredPrimitives.indexOf(primitive);
    if (at < 0) return [];
    return this.requiredPrimitives.slice(at + 1).filter((later) => this.isSettled(later));
  }

  stage(primitive: PlanPrimitiveId): PlanStageState {
    return { ...this.stageOf(primitive) };
  }

  getExpectedPrimitive(): PlanPrimitiveId | undefined {
    return this.expectedPrimitive;
  }

  /** A reopened step may lie before others that are unfinished, or after them: the earliest one comes next. */
  private firstUnsettled(): PlanPrimitiveId | undefined {
    return this.requiredPrimitives.find((primitive) => !this.isSettled(primitive));
  }

  private stageOf(primitive: PlanPrimitiveId): PlanStageState {
    const stage = this.stages.get(primitive);
    if (!stage) throw new Error(`unknown primitive ${primitive}`);
    return stage;
  }

  private change(primitive: PlanPrimitiveId, change: Partial<PlanStageState>): void {
    this.stages.set(primitive, { ...this.stageOf(primitive), ...change });
  }

  private assertStatus(primitive: PlanPrimitiveId, expected: PlanStageStatus): PlanStageState {
    const stage = this.stageOf(primitive);
    if (stage.status === expected) return stage;
    throw new Error(`invalid transition for ${primitive} from ${stage.status}`);
  }

  /** A write of an earlier run, or for another step, never moves this one on. */
  private assertOwnProof(primitive: PlanPrimitiveId, proof: DelegationProof | undefined): void {
    const artifact = isArtifactWriteProof(proof) ? proof.artifact : undefined;
    if (!artifact) throw new Error(`${primitive} requires artifact-write proof`);
    if (artifact.runId !== this.planExecutionId) {
      throw new Error(`${primitive} proof.runId does not match planExecutionId`);
    }
    if (artifact.projectId !== this.projectId) {
      throw new Error(`${primitive} proof.projectId does not match coordinator projectId`);
    }
    if (artifact.primitiveId !== primitive) {
      throw new Error(`${primitive} proof.primitiveId does not match stage`);
    }
  }
}
