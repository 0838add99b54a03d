import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import {
  APPROVED,
  type PendingGate,
  type ProjectRunState,
  type ProjectRunSyncPayload,
  type StageApprovalAnswer,
  type StreamChunk,
  type SuspendedRun,
} from '../../../common/chat';
import { explainFailure, type sendToAllWindows, translateMain } from '../../requests';
import type { OrchestratorReplies } from '../sessions/OrchestratorReplies';
import { closingChunks } from '../supervisor/closingChunks';
import type {
  LiveRun,
  Supervisor,
  SupervisorResumption,
  SupervisorRunCallbacks,
  SupervisorStreamResult,
  SupervisorTurn,
} from '../supervisor/types';
import { isForegroundProject } from './foregroundProject';
import { questionIn, questionOf } from './questionOf';
import { toPendingGate } from './toPendingGate';

/** A message of the user to the orchestrator, from a window or from a chat program. */
export interface OrchestratorRunRequest extends SupervisorTurn {
  userMessageId: string;
}

export interface RunFinishedEvent {
  projectId: string;
  stageId: string;
  streamId: string;
  assistantMessageId: string;
  /** Missing when the run could not start. */
  runId?: string;
  outcome: 'completed' | 'failed' | 'aborted';
}

export interface RunQueueServices {
  supervisor: Pick<Supervisor, 'run' | 'resume' | 'listSuspended'>;
  replies: OrchestratorReplies;
  send: typeof sendToAllWindows;
  /** The projects for which a run waits in storage. */
  listWaitingProjects(): Promise<string[]>;
  /** Takes a run out of storage without an answer. */
  giveUp(runId: string): Promise<unknown>;
  getMediaTaskCount?(projectId: string): number;
  /** The projects for which a workflow makes something now. */
  listProjectsAtWork?(): string[];
}

interface Run {
  projectId: string;
  stageId: string;
  streamId: string;
  assistantMessageId: string;
  userMessageId?: string;
  /** Of one that has waited in storage; the others get theirs with `live`. */
  runId?: string;
  episodeId?: string;
  controller: AbortController;
  live?: LiveRun;
  question?: Question;
  /** The last question that the user has answered. */
  answered?: PendingGate;
  ended: Promise<SupervisorStreamResult>;
}

interface Question {
  gate: PendingGate;
  // biome-ignore lint/suspicious/noExplicitAny: each kind of question has an answer of its own
  resolve(answer: any): void;
  reject(error: Error): void;
}

/** A run that waits in storage, usually since before a restart. */
interface WaitingRun {
  run: SuspendedRun;
  streamId: string;
  assistantMessageId: string;
  gate: PendingGate;
}

/** What the orchestrator does for one project. */
interface Bucket {
  projectId: string;
  queue: OrchestratorRunRequest[];
  activeRun?: Run;
  waiting: WaitingRun[];
  /** Messages are being taken back: nothing may start or join before that is done. */
  isHeld: boolean;
  updatedAt: string;
}

/** A run that does not end must not hold up the end of the program. */
const LONGEST_CLOSE_MS = 3000;

/** Chunks that every window gets, whichever project it shows. */
const ALWAYS_SENT = ['error', 'warning', 'done'];

/** The open question is answered by its kind and by these of its ids. */
type Found = { bucket: Bucket; gate: PendingGate; run?: Run; waiting?: WaitingRun };

/**
 * The queue of all messages to the orchestrator. Projects work side by side; within one project runs follow each other,
 * and a question to the user holds up those behind it.
 */
export class ProjectOrchestratorRunService {
  private readonly buckets = new Map<string, Bucket>();
  private readonly finishedListeners = new Set<(event: RunFinishedEvent) => void>();
  private readonly awaitingListeners = new Set<(projectId: string) => void>();
  private isClosed = false;

  constructor(private readonly services: RunQueueServices) {}

  /**
   * For the program's start, before any window asks: runs that wait in storage hold their projects again, and replies
   * that the last end cut off are marked so.
   */
  async restore(): Promise<void> {
    const { supervisor, replies, listWaitingProjects } = this.services;
    for (const projectId of await listWaitingProjects()) {
      const runs = await supervisor.listSuspended(projectId);
      if (runs.length > 0)
        this.bucketOf(projectId).waiting = runs.flatMap((run) => this.toWaiting(run) ?? []);
    }
    const waiting = [...this.buckets.values()].flatMap((bucket) => bucket.waiting);
    replies.interruptLostReplies(waiting.map(({ assistantMessageId }) => assistantMessageId));
  }

  /**
   * The program ends: the queue stands still, and runs at work are stopped with what they have. Those that wait for the
   * user are in storage, and wait there for the next start.
   */
  async close(): Promise<void> {
    this.isClosed = true;
    const atWork = [...this.buckets.values()].flatMap(({ activeRun }) =>
      activeRun && !isStored(activeRun) ? activeRun : [],
    );
    for (const run of atWork) this.stop(run);
    await Promise.race([
      Promise.all(atWork.map(({ ended }) => ended)),
      wait(LONGEST_CLOSE_MS, undefined, { ref: false }),
    ]);
  }

  /** Stores the message with an empty reply, or throws. It runs at once when the project is idle. */
  enqueue(request: OrchestratorRunRequest): { queued: boolean } {
    const bucket = this.bucketOf(request.projectId);
    const isSame = (other?: { userMessageId?: string }) => other?.userMessageId === request.userMessageId;
    if (bucket.isHeld) throw new Error(translateMain('chatRuns.beingReverted'));
    if (isSame(bucket.activeRun) || bucket.queue.some(isSame)) {
      throw new Error(translateMain('chatRuns.beingAnswered'));
    }
    const queued = phaseOf(bucket) !== 'idle';
    this.services.replies.storeRequest(request, queued);
    if (queued) {
      bucket.queue.push({ ...request, openQuestion: this.findOpenQuestion(bucket, request.stageId) });
      this.changed(bucket);
    } else {
      this.start(bucket, request);
    }
    return { queued };
  }

  /**
   * What the user is being asked, or was asked last: an answer that comes too late is meant for that. At the desk he may
   * also have read a question in the reply that is being written.
   */
  private findOpenQuestion(bucket: Bucket, stageId: string): string | undefined {
    const open = gateOf(bucket);
    if (open) return questionOf(open);
    const { projectId, activeRun: { assistantMessageId, answered, live } = {} } = bucket;
    const words = this.services.replies.findLastWords(projectId, stageId, assistantMessageId);
    const questions = [answered ? questionOf(answered) : questionIn(words), questionIn(live?.reply.text)];
    return questions.filter(Boolean).join('\n') || undefined;
  }

  /** What an earlier message says about this one. */
  recall(request: OrchestratorRunRequest): Pick<SupervisorTurn, 'episodeId' | 'continues'> {
    return this.services.replies.recall(request);
  }

  /** Told when a run has ended, but not when it waits in storage. Answers the way to end it. */
  onRunFinished(listener: (event: RunFinishedEvent) => void): () => void {
    this.finishedListeners.add(listener);
    return () => void this.finishedListeners.delete(listener);
  }

  /** Told whenever a project puts a question to the user. Answers the way to end it. */
  onAwaitingUser(listener: (projectId: string) => void): () => void {
    this.awaitingListeners.add(listener);
    return () => void this.awaitingListeners.delete(listener);
  }

  /** Stops what the stream shows: a run at work, one that waits for the user, or a message in the queue. */
  async abort(streamId: string): Promise<void> {
    for (const bucket of this.buckets.values()) {
      if (bucket.activeRun?.streamId === streamId) {
        this.stop(bucket.activeRun);
        return;
      }
      const waiting = bucket.waiting.find((one) => one.streamId === streamId);
      if (waiting) {
        await this.giveUp(bucket, waiting);
        this.next(bucket);
        return;
      }
      const request = bucket.queue.find((one) => one.streamId === streamId);
      if (request) {
        this.drop(bucket, request);
        this.changed(bucket);
        return;
      }
    }
  }

  /**
   * Ends whatever works on these messages, or is to answer them, and lets nothing start in the project while `work`
   * takes them back. `work` hears of the run that goes on, or waits on, because it belongs to an earlier message.
   */
  async withoutRunsOf<Result>(
    projectId: string,
    messageIds: readonly string[],
    work: (spared?: { runId?: string }) => Promise<Result> | Result,
  ): Promise<Result> {
    const bucket = this.bucketOf(projectId);
    if (bucket.isHeld) throw new Error(translateMain('chatRuns.beingReverted'));
    const taken = new Set(messageIds);
    const isTaken = (one: { userMessageId?: string; assistantMessageId: string }) =>
      taken.has(one.assistantMessageId) || taken.has(one.userMessageId ?? '');
    bucket.isHeld = true;
    try {
      for (const request of bucket.queue.filter(isTaken)) this.drop(bucket, request);
      for (const waiting of bucket.waiting.filter(isTaken)) await this.giveUp(bucket, waiting);
      if (bucket.activeRun && isTaken(bucket.activeRun)) {
        this.stop(bucket.activeRun);
        await bucket.activeRun.ended;
      }
      const { activeRun, waiting } = bucket;
      return await work(activeRun ? { runId: activeRun.live?.runId } : waiting[0]?.run);
    } finally {
      bucket.isHeld = false;
      this.next(bucket);
    }
  }

  /** Ends every run that waits for the user, as a stop does: its stored state goes away. Runs at work go on. */
  async giveUpQuestions(): Promise<void> {
    for (const bucket of [...this.buckets.values()]) {
      for (const waiting of [...bucket.waiting]) await this.giveUp(bucket, waiting);
      const { activeRun } = bucket;
      if (activeRun && isStored(activeRun)) {
        this.stop(activeRun);
        await activeRun.ended;
      }
      this.next(bucket);
    }
  }

  /** For a project that goes away: nothing of it works or waits any more. */
  async endProject(projectId: string): Promise<void> {
    const bucket = this.buckets.get(projectId);
    if (!bucket) return;
    for (const request of bucket.queue) this.drop(bucket, request);
    for (const waiting of [...bucket.waiting]) await this.giveUp(bucket, waiting);
    if (bucket.activeRun) {
      this.stop(bucket.activeRun);
      await bucket.activeRun.ended;
    }
    this.buckets.delete(projectId);
  }

  /** The question that an answer is for, as long as it waits. */
  findQuestion(test: (gate: PendingGate) => boolean): PendingGate | undefined {
    return this.find(test)?.gate;
  }

  /**
   * Answers a question, once: `decision` goes into the reply before the run goes on. A run that waits in storage is
   * taken up, and this does not wait for its end. Answers false when nobody waits for it.
   */
  async answer(
    test: (gate: PendingGate) => boolean,
    answer: boolean | StageApprovalAnswer | object,
    decision: string,
  ): Promise<boolean> {
    const found = this.find(test);
    if (!found) return false;
    const { bucket, gate, run, waiting } = found;
    if (waiting) {
      void this.resume(bucket, waiting, answer, decision);
      return true;
    }
    const asking = run as Run;
    const { question, live } = asking;
    asking.question = undefined;
    asking.answered = gate;
    this.changed(bucket);
    await live
      ?.addDecision(decision, subjectOf(gate, answer))
      .catch((error) => console.error('[chat] An answer was not stored in the reply:', error));
    question?.resolve(answer);
    return true;
  }

  listSuspended(projectId: string): Promise<SuspendedRun[]> {
    return this.services.supervisor.listSuspended(projectId);
  }

  /** Answers the question of a run, and resolves when the run has ended. */
  async resumeAfterSupervisorSuspend(runId: string, resumeData?: object): Promise<SupervisorStreamResult> {
    for (const bucket of this.buckets.values()) {
      const { activeRun } = bucket;
      if (activeRun?.live?.runId === runId && activeRun.question?.gate.kind === 'supervisor_suspend') {
        const { gate } = activeRun.question;
        await this.answer((one) => one === gate, resumeData ?? {}, '');
        return activeRun.ended;
      }
      const waiting = bucket.waiting.find(({ run }) => run.runId === runId);
      if (waiting && !bucket.activeRun && !bucket.isHeld) {
        return this.resume(bucket, waiting, resumeData ?? {}, '');
      }
    }
    throw new Error('Supervisor run not found or already resumed');
  }

  findProjectIdForStream(streamId: string): string | undefined {
    const buckets = [...this.buckets.values()];
    return buckets.find(({ activeRun }) => activeRun?.streamId === streamId)?.projectId;
  }

  /** Whether somebody writes this reply, or is still going to. */
  isOpen(assistantMessageId: string): boolean {
    return [...this.buckets.values()].some(({ activeRun, waiting, queue }) =>
      [activeRun, ...waiting, ...queue].some((one) => one?.assistantMessageId === assistantMessageId),
    );
  }

  /** Of a project that never asked anything, too. */
  getState(projectId: string): ProjectRunState {
    const bucket = this.buckets.get(projectId) ?? newBucket(projectId);
    const { activeRun, queue, waiting } = bucket;
    return {
      projectId,
      phase: phaseOf(bucket),
      queueLength: queue.length,
      activeMediaTaskCount: this.services.getMediaTaskCount?.(projectId) ?? 0,
      ...(this.services.listProjectsAtWork?.().includes(projectId) && { hasWorkflowAtWork: true }),
      activeStreamId: activeRun?.streamId,
      activeRunId: activeRun?.live?.runId,
      activeAssistantMessageId: activeRun?.assistantMessageId,
      stageId: activeRun?.stageId ?? queue[0]?.stageId,
      episodeId: activeRun ? activeRun.episodeId : waiting[0]?.run.episodeId,
      awaitingKind: gateOf(bucket)?.kind,
      updatedAt: bucket.updatedAt,
    };
  }

  getKnownProjectIds(): string[] {
    return [...new Set([...this.buckets.keys(), ...(this.services.listProjectsAtWork?.() ?? [])])];
  }

  getSyncPayload(projectId: string): ProjectRunSyncPayload | null {
    const bucket = this.buckets.get(projectId);
    if (!bucket) return null;
    const state = this.getState(projectId);
    const reply = bucket.activeRun?.live?.reply;
    return {
      state,
      stageId: state.stageId ?? 'topic',
      activeStreamId: state.activeStreamId,
      activeAssistantMessageId: state.activeAssistantMessageId,
      activeRunId: state.activeRunId,
      activeReply: reply && {
        content: reply.text,
        parts: reply.parts,
        gatewayTrouble: reply.gatewayTrouble,
      },
      pendingGate: gateOf(bucket),
      suspendedRun: bucket.activeRun ? undefined : bucket.waiting[0]?.run,
    };
  }

  sendState(projectId: string): void {
    this.services.send('chat:projectRunStateChanged', { projectId, state: this.getState(projectId) });
  }

  private bucketOf(projectId: string): Bucket {
    let bucket = this.buckets.get(projectId);
    if (!bucket) {
      bucket = newBucket(projectId);
      this.buckets.set(projectId, bucket);
    }
    return bucket;
  }

  private changed(bucket: Bucket): void {
    bucket.updatedAt = new Date().toISOString();
    this.sendState(bucket.projectId);
  }

  private sendChunk({ projectId, streamId }: Pick<Run, 'projectId' | 'streamId'>, chunk: StreamChunk): void {
    if (!ALWAYS_SENT.includes(chunk.type) && !isForegroundProject(projectId)) return;
    this.services.send('chat:streamMessage', { projectId, streamId, chunk });
  }

  private start(bucket: Bucket, request: OrchestratorRunRequest): void {
    const { supervisor } = this.services;
    void this.run(bucket, request, (callbacks) => supervisor.run(request, callbacks));
  }

  private resume(
    bucket: Bucket,
    waiting: WaitingRun,
    answer: boolean | object,
    decision: string,
  ): Promise<SupervisorStreamResult> {
    bucket.waiting = bucket.waiting.filter((one) => one !== waiting);
    const { run, streamId, assistantMessageId, gate } = waiting;
    const toolCallId = gate.kind === 'stage' ? '' : gate.payload.toolCallId;
    const resumption: SupervisorResumption = {
      run,
      streamId,
      assistantMessageId,
      answer:
        typeof answer === 'boolean'
          ? { kind: 'approval', toolCallId, approved: answer }
          : { kind: 'resume', toolCallId, resumeData: answer },
    };
    const { projectId, stageId, episodeId, runId } = run;
    const facts = { projectId, stageId, episodeId, streamId, assistantMessageId, runId };
    return this.run(bucket, facts, (callbacks) =>
      this.services.supervisor.resume(resumption, {
        ...callbacks,
        onStarted: (live) => {
          callbacks.onStarted?.(live);
          live
            .addDecision(decision, subjectOf(gate, answer))
            .catch((error) => console.error('[chat] An answer was not stored in the reply:', error));
        },
      }),
    );
  }

  /** Makes the run the project's active one before anything else can happen, and sees it through. Never rejects. */
  private run(
    bucket: Bucket,
    facts: Omit<Run, 'controller' | 'ended'>,
    work: (callbacks: SupervisorRunCallbacks) => Promise<SupervisorStreamResult>,
  ): Promise<SupervisorStreamResult> {
    const { projectId, stageId, episodeId, streamId, assistantMessageId, userMessageId, runId } = facts;
    const controller = new AbortController();
    const ids = { projectId, stageId, episodeId, streamId, assistantMessageId, userMessageId, runId };
    const run = { ...ids, controller } as Run;
    bucket.activeRun = run;
    this.changed(bucket);
    run.ended = Promise.resolve()
      .then((): Promise<SupervisorStreamResult> | SupervisorStreamResult =>
        run.controller.signal.aborted
          ? { status: 'aborted', message: 'Stopped before its start' }
          : work(this.callbacksOf(bucket, run)),
      )
      .catch((error): SupervisorStreamResult => {
        console.error('[chat] An orchestrator run failed:', error);
        const message = 'Orchestrator run failed';
        return { status: 'failed', message, error: explainFailure(error, message) };
      })
      .then((result) => this.finish(bucket, run, result));
    return run.ended;
  }

  private callbacksOf(bucket: Bucket, run: Run): SupervisorRunCallbacks {
    const ask = <Answer>(gate: PendingGate): Promise<Answer> =>
      new Promise((resolve, reject) => {
        run.controller.signal.throwIfAborted();
        run.question = { gate, resolve, reject };
        this.changed(bucket);
        this.sendGate(gate);
        tell(this.awaitingListeners, run.projectId);
      });
    return {
      signal: run.controller.signal,
      onStarted: (live) => {
        run.live = live;
        run.episodeId = live.episodeId;
        this.changed(bucket);
      },
      sendChunk: (chunk) => this.sendChunk(run, chunk),
      approveTool: (payload) => ask({ kind: 'tool', payload }),
      answerSuspension: (payload) => ask({ kind: 'supervisor_suspend', payload }),
      approveStage: (payload) => ask({ kind: 'stage', payload }),
    };
  }

  private sendGate(gate: PendingGate): void {
    const { send } = this.services;
    if (gate.kind === 'tool') send('chat:toolApprovalRequest', gate.payload);
    else if (gate.kind === 'stage') send('chat:stageApprovalRequest', gate.payload);
    else send('chat:supervisorSuspendRequest', gate.payload);
  }

  private stop(run: Run): void {
    run.controller.abort('user');
    run.question?.reject(new Error('The user has stopped the run'));
    run.question = undefined;
  }

  private async finish(
    bucket: Bucket,
    run: Run,
    result: SupervisorStreamResult,
  ): Promise<SupervisorStreamResult> {
    const { projectId, stageId, streamId, assistantMessageId } = run;
    const { status, runId = run.live?.runId ?? run.runId } = result;
    const waiting = status === 'suspended' && runId ? await this.findWaiting(run, runId) : undefined;
    if (status !== 'suspended' && runId) await this.dropQuestion(runId);
    try {
      this.services.replies.settleEmptyReply(assistantMessageId, result);
    } catch (error) {
      console.error('[chat] The end of a reply was not stored:', error);
    }
    for (const chunk of closingChunks(result)) this.sendChunk(run, chunk);
    bucket.activeRun = undefined;
    if (waiting) bucket.waiting.unshift(waiting);
    this.changed(bucket);
    const [asking] = bucket.waiting;
    if (asking) {
      this.sendGate(asking.gate);
      tell(this.awaitingListeners, projectId);
    }
    if (waiting || this.isClosed) return result;
    this.next(bucket);
    // A run that waits for nothing that could be answered has failed.
    const outcome = status === 'suspended' ? 'failed' : status;
    tell(this.finishedListeners, { projectId, stageId, streamId, assistantMessageId, runId, outcome });
    return result;
  }

  /** An answered question must not stand there again after the next start, also when the run came no further. */
  private async dropQuestion(runId: string): Promise<void> {
    // The program ends in the middle of it: then it is asked again.
    if (this.isClosed) return;
    try {
      await this.services.giveUp(runId);
    } catch (error) {
      console.error('[chat] The question of an ended run was not dropped:', error);
    }
  }

  private async findWaiting(run: Run, runId: string): Promise<WaitingRun | undefined> {
    const runs = await this.services.supervisor.listSuspended(run.projectId).catch(() => []);
    const suspended = runs.find((one) => one.runId === runId);
    return suspended && this.toWaiting(suspended, run.assistantMessageId);
  }

  private toWaiting(run: SuspendedRun, replyId?: string): WaitingRun | undefined {
    const streamId = `resume-${run.runId}`;
    const gate = toPendingGate(run, streamId);
    const assistantMessageId = replyId ?? this.services.replies.findReplyOfRun(run.runId) ?? randomUUID();
    return gate && { run, streamId, assistantMessageId, gate };
  }

  private async giveUp(bucket: Bucket, waiting: WaitingRun): Promise<void> {
    const { run, streamId, assistantMessageId } = waiting;
    bucket.waiting = bucket.waiting.filter((one) => one !== waiting);
    await this.services.giveUp(run.runId);
    this.services.replies.markInterrupted(assistantMessageId);
    this.sendChunk({ projectId: bucket.projectId, streamId }, { type: 'done' });
    this.changed(bucket);
  }

  private drop(bucket: Bucket, request: OrchestratorRunRequest): void {
    bucket.queue = bucket.queue.filter((one) => one !== request);
    this.services.replies.markInterrupted(request.assistantMessageId);
    this.sendChunk(request, { type: 'done' });
  }

  private next(bucket: Bucket): void {
    if (this.isClosed || bucket.isHeld || phaseOf(bucket) !== 'idle') return;
    const request = bucket.queue.shift();
    if (!request) return;
    try {
      this.services.replies.storePlaceholder(request, false);
    } catch (error) {
      console.error('[chat] A queued reply was not marked as started:', error);
    }
    this.start(bucket, request);
  }

  private find(test: (gate: PendingGate) => boolean): Found | undefined {
    for (const bucket of this.buckets.values()) {
      const { activeRun: run, waiting, isHeld } = bucket;
      if (run?.question && test(run.question.gate)) return { bucket, run, gate: run.question.gate };
      const [first] = waiting;
      if (!run && !isHeld && first && test(first.gate)) return { bucket, waiting: first, gate: first.gate };
    }
    return undefined;
  }
}

function tell<Event>(listeners: Set<(event: Event) => void>, event: Event): void {
  for (const listener of [...listeners]) {
    try {
      listener(event);
    } catch (error) {
      console.error('[chat] A listener to the runs failed:', error);
    }
  }
}

/** The approval of a stage is not in storage, and ends with its process. */
function isStored({ question }: Run): boolean {
  return question !== undefined && question.gate.kind !== 'stage';
}

function newBucket(projectId: string): Bucket {
  return { projectId, queue: [], waiting: [], isHeld: false, updatedAt: new Date().toISOString() };
}

/** What the reply keeps beside an answer. */
function subjectOf(gate: PendingGate, answer: boolean | object): Parameters<LiveRun['addDecision']>[1] {
  const isApproval = gate.kind === 'stage' && (answer as StageApprovalAnswer).action === 'approve';
  return {
    question: questionOf(gate),
    toolCallId: gate.kind === 'tool' ? gate.payload.toolCallId : undefined,
    status: isApproval ? APPROVED : undefined,
  };
}

function phaseOf({ activeRun, waiting }: Bucket): ProjectRunState['phase'] {
  if (activeRun) return activeRun.question ? 'awaiting_user' : 'running';
  return waiting.length > 0 ? 'awaiting_user' : 'idle';
}

function gateOf({ activeRun, waiting }: Bucket): PendingGate | undefined {
  return activeRun ? activeRun.question?.gate : waiting[0]?.gate;
}
