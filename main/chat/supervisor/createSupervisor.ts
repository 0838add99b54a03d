/*
 * Takes one turn of the orchestrator, new or resumed, from its preparation through its stream to a
 * stored reply. The two kinds differ in how they make a run ready; the shared path then begins it
 * under the models of its request, follows the stream, settles the verdict, closes what is open
 * and stores the reply. The reply and the delegations of the run are the state that these steps
 * share.
 */
import { randomUUID } from 'node:crypto';
import { type StreamChunk, toUiStreamChunk } from '../../../common/chat';
import { RequestContext, type RunStream } from '../../../platform/agents';
import {
  migratePlanArtifactsToSingleVersion,
  PlanArtifactSingleVersionMigrationError,
  readProjectById,
} from '../../projects';
import { explainFailure } from '../../requests';
import { agentStatusTracker } from '../status/AgentStatusTracker';
import { tellWhoPays } from '../tellWhoPays';
import { buildTurnMessages } from './buildTurnMessages';
import { resolveFinalRunStatus } from './finalStatus';
import { followRun, type RunAtWork } from './followRun';
import { listSuspendedRuns } from './listSuspendedRuns';
import { coalesceOmActivationNotices } from './memoryNotices';
import { openRun, type RunPlace } from './openRun';
import { createRunContext } from './runContext';
import { storeFinalReply } from './storeFinalReply';
import type {
  LiveRun,
  ReplyContent,
  Supervisor,
  SupervisorResumption,
  SupervisorRunCallbacks,
  SupervisorServices,
  SupervisorStreamResult,
  SupervisorTurn,
} from './types';

export function createSupervisor(services: SupervisorServices): Supervisor {
  return {
    run: (turn, callbacks) =>
      seeThrough(services, turn, NOTHING_SAID, callbacks, () => prepareTurn(services, turn, callbacks)),
    resume: (resumption, callbacks) => resume(services, resumption, callbacks),
    listSuspended: (projectId) => listSuspendedRuns(services.getOrchestrator(), projectId),
  };
}

const NOTHING_SAID: ReplyContent = { parts: [], text: '' };

/** A run that is ready to begin. */
interface ReadyRun {
  /**
   * Known before anything is asked of a model, so that a failed beginning can still be settled and
   * stored.
   */
  run: RunAtWork;
  begin(): Promise<RunStream>;
}

async function prepareTurn(
  services: SupervisorServices,
  turn: SupervisorTurn,
  callbacks: SupervisorRunCallbacks,
): Promise<ReadyRun> {
  const { projectId } = turn;
  // Comes before the project and its plan files are read, so that both are read as the migration
  // left them.
  await migratePlans(projectId);
  const project = await readProjectById(projectId);
  const run = await openRun(services, turn, createRunContext(turn, project), callbacks);
  // Needs the opened run, whose delegations know the episode and whether the whole series is
  // meant.
  const messages = await buildTurnMessages(services, turn, project, run.delegations);
  // `stream` is put off until atWork has set the models and seen that nobody has stopped the run.
  return { run, begin: () => run.agent.stream(messages, run.options) };
}

/** A canvas that cannot be read holds up nobody: the user may be asking for its repair. */
async function migratePlans(projectId: string): Promise<void> {
  try {
    await migratePlanArtifactsToSingleVersion(projectId);
  } catch (error) {
    if (!(error instanceof PlanArtifactSingleVersionMigrationError && error.needsRepair)) throw error;
    console.warn('[supervisor] The plan is migrated once its canvas can be read:', error.message);
  }
}

async function resume(
  services: SupervisorServices,
  { run: { runId, projectId, stageId }, streamId, assistantMessageId, answer }: SupervisorResumption,
  callbacks: SupervisorRunCallbacks,
): Promise<SupervisorStreamResult> {
  // The stage, skills and episode of the first half are taken from its stored message; if that is
  // gone, the reply begins empty.
  const reply = services.chat.sessions.findMessage(assistantMessageId);
  const { stage, activeSkills, episodeId } = reply ?? {};
  const place = { projectId, stageId, streamId, assistantMessageId, stage, activeSkills, episodeId };
  const begun = { parts: reply?.parts ?? [], text: reply?.content ?? '' };
  return seeThrough(services, place, begun, callbacks, async () => {
    const agent = services.getOrchestrator();
    const waiting = agent.waitingRun(runId);
    // Thrown inside the preparation, so seeThrough turns it into a failed result and stores the
    // reply as it stood.
    if (!waiting) throw new Error('Supervisor run not found or already resumed');
    await migratePlans(projectId);
    const pipelineKind = (await readProjectById(projectId))?.pipelineKind;
    // Built from the entries that the waiting run kept, where a new turn gets its context from
    // createRunContext.
    const context = new RequestContext(Object.entries(waiting.requestContext));
    const run = await openRun(services, { ...place, pipelineKind }, context, callbacks, begun);
    const { options } = run;
    const { toolCallId } = answer;
    return {
      run,
      begin: () => {
        // Only this kind carries data into the waiting call; the other answers are a plain yes or
        // no to it.
        if (answer.kind === 'resume') return agent.resume(answer.resumeData, { runId, toolCallId }, options);
        const call = { runId, toolCallId: answer.toolCallId };
        return answer.approved ? agent.approve(call, options) : agent.decline(call, options);
      },
    };
  });
}

/** Takes a run from its preparation to its stored reply. Never rejects. */
async function seeThrough(
  services: SupervisorServices,
  place: RunPlace,
  begun: ReplyContent,
  callbacks: SupervisorRunCallbacks,
  prepare: () => Promise<ReadyRun>,
): Promise<SupervisorStreamResult> {
  let run: RunAtWork | undefined;
  let result: SupervisorStreamResult;
  try {
    const ready = await prepare();
    // Set before the run begins: if atWork throws, the run is still there to be settled, with
    // whatever its reply holds by then.
    run = ready.run;
    result = await atWork(services, ready, callbacks);
  } catch (error) {
    console.error('[supervisor] A run could not start:', error);
    // A stop during the preparation is no failure; throwIfAborted in atWork lands here too.
    result = callbacks.signal.aborted
      ? { status: 'aborted', message: 'Supervisor run aborted before its start' }
      : { status: 'failed', message: 'Supervisor run could not start', error: explainFailure(error) };
  }
  const reply = run?.reply ?? begun;
  // Must come before the storing, as it closes the reply that is then stored.
  if (run) result = settle(run, result, callbacks.signal.reason);
  try {
    const { episodeId } = run ? run.delegations : place;
    await storeFinalReply(services.chat, { ...place, episodeId }, reply, result);
    if (run) keepMemoryNotice(services.chat, run);
    return result;
  } catch (error) {
    console.error('[supervisor] A reply was not stored:', error);
    // What the run itself came to is overruled: even a completed one is told as failed, though its
    // other facts, such as the run id, stay.
    return { ...result, status: 'failed', message: 'The reply was not stored', error: explainFailure(error) };
  }
}

/** Begins the run and follows it, with the models of this request for it and all it delegates. */
function atWork(
  { withModels = (_, work) => work() }: SupervisorServices,
  { run, begin }: ReadyRun,
  callbacks: SupervisorRunCallbacks,
): Promise<SupervisorStreamResult> {
  const model = run.options.requestContext?.text('composerModel');
  return withModels(model, async () => {
    // The stop may have come while the run was made ready; past this line a model is asked.
    callbacks.signal.throwIfAborted();
    run.reply.preface = tellWhoPays();
    const stream = await begin();
    const { runId } = stream;
    // The id is known only from the stream, so tracker and status learn it here, before onStarted
    // hands the run out.
    run.runId = runId;
    run.delegations.tracker.useRunId(runId);
    const { projectId, episodeId } = run.delegations;
    agentStatusTracker.startRun(runId, 'orchestrator', { projectId, episodeId });
    const threadId = run.options.memory?.thread ?? '';
    const addDecision: LiveRun['addDecision'] = async (text, to) => {
      if (!text.trim()) return;
      const saidAt = new Date().toISOString();
      run.reply.add({ type: 'user-decision', content: text.trim(), ...to, saidAt });
      // Saved at once, so that the decision does not wait for the end of the run.
      await run.reply.save();
    };
    callbacks.onStarted?.({ runId, threadId, episodeId, reply: run.reply, addDecision });
    return { runId, ...(await followRun(run, stream)) };
  });
}

/** Finds the verdict, and closes everything that is open. */
function settle(
  { runId, reply, delegations }: RunAtWork,
  outcome: SupervisorStreamResult,
  abortReason: unknown,
): SupervisorStreamResult {
  // Judged before the reply is closed, so with its parts as the run left them.
  const result = resolveFinalRunStatus(outcome, reply, abortReason, delegations.begun.size);
  reply.close();
  delegations.tracker.onSupervisorDone(result.status);
  tellStatus(runId, result);
  return result;
}

function tellStatus(runId: string, { status, error, message }: SupervisorStreamResult): void {
  if (status === 'failed') agentStatusTracker.failRun(runId, 'orchestrator', error ?? message);
  else if (status === 'aborted') agentStatusTracker.cancelRun(runId, 'orchestrator');
  else agentStatusTracker.completeRun(runId, 'orchestrator', undefined, { notify: false });
}

/** One message of its own says that the run's memory was condensed. */
function keepMemoryNotice({ sessions }: SupervisorServices['chat'], run: RunAtWork): void {
  if (run.memoryNotices.length === 0) return;
  const content = JSON.stringify(coalesceOmActivationNotices(run.memoryNotices));
  const chunk: StreamChunk = { type: 'context-memory-notice', content, status: 'complete' };
  const part = toUiStreamChunk(chunk);
  run.callbacks.sendChunk(chunk);
  // With an id of its own the notice does not replace the reply, and its empty content keeps
  // hasAnswered from counting it as one.
  sessions.upsertMessageInSession(run.projectId, run.stageId, {
    id: randomUUID(),
    role: 'assistant',
    content: '',
    parts: part && [part],
    timestamp: new Date().toISOString(),
    workflowAgentId: 'orchestrator',
  });
}
