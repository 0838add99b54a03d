/*
 * Drives one orchestrator run from its first stream to an ending, pausing wherever a tool call
 * needs the user. followRun alternates between readStream, which feeds events to the reply, the
 * delegations and the memory notices, and answerQuestion, which turns an answer into the next
 * stream. Both hand back either an ending or something to go on with, and a "status" field tells
 * the two apart. The abort signal in the callbacks is shared by all steps and takes precedence
 * over errors. Settings of the project can answer a question before the user is asked.
 */
import type { ContextMemoryNotice } from '../../../common/chat';
import {
  autoApproveResumeData,
  concernsUserAlone,
  extractStreamErrorMessage,
  readStreamChunks,
  toGatewayNotice,
} from '../../../common/chat';
import { isPlainObject } from '../../../common/json';
import { findStageByAgentId, normalizeAgentId } from '../../../common/pipeline';
import {
  type Agent,
  type AnswerEnd,
  type RunOptions,
  type RunStream,
  type StreamEvent,
  unlessAborted,
} from '../../../platform/agents';
import { explainFailure, translateMain } from '../../requests';
import { explainCut } from '../explainCut';
import type { LiveReply } from '../LiveReply';
import { type DelegationRun, returnAttempts } from './delegation/DelegationRun';
import { describeCall } from './describeCall';
import { normalizeOmActivation } from './memoryNotices';
import { readProjectAutoApprove } from './readProjectAutoApprove';
import { buildApprovalArgsPreview, formatToolArgsPreview } from './toolArgsPreview';
import type { PendingSuspension, SupervisorRunCallbacks, SupervisorStreamResult } from './types';

/** A run of the orchestrator while its stream is read. */
export interface RunAtWork {
  projectId: string;
  stageId: string;
  streamId: string;
  /**
   * Resuming, approving and declining all name the run by this id, so it stays the same over every
   * continuation.
   */
  runId: string;
  agent: Agent;
  /** For the run and every continuation of it. */
  options: RunOptions;
  reply: LiveReply;
  /**
   * Takes in the output of sub-agents, names the step that failed, and tells describeCall which
   * project and episode a call concerns.
   */
  delegations: DelegationRun;
  /** What the run's memory has condensed. */
  memoryNotices: ContextMemoryNotice[];
  callbacks: SupervisorRunCallbacks;
}

/**
 * What is told apart by "status" must keep to this: an ending has one, while a question has "type"
 * and "payload".
 */
type Ending = Omit<SupervisorStreamResult, 'runId'>;
type Question = StreamEvent & { type: 'tool-call-approval' | 'tool-call-suspended' };

const ABORTED: Ending = { status: 'aborted', message: 'Supervisor stream aborted' };
const COMPLETED: Ending = { status: 'completed', message: 'Supervisor stream completed' };

/** Reads a run to its end, through all questions to the user. Never rejects. */
export async function followRun(run: RunAtWork, first: RunStream): Promise<Ending> {
  const { signal } = run.callbacks;
  try {
    // Has no condition of its own: only a return or a throw leaves it. A run with one approval
    // goes round twice, first up to the question, then through the stream that approve or decline
    // returned.
    for (let stream = first; ; ) {
      const end = await readStream(run, stream);
      if ('status' in end) return end;
      // The question may outlive this process, and the reply must be there then.
      await run.reply.save();
      const next = await answerQuestion(run, end);
      if ('status' in next) return next;
      stream = next;
    }
  } catch (error) {
    // Checked first, since stopping a run can itself make a read throw; such an error is reported
    // as an abort, not as a failure.
    if (signal.aborted) return ABORTED;
    console.error(`[supervisor:stream:fail] runId=${run.runId}`, error);
    return { status: 'failed', message: 'Stream consumption failed', error: explainFailure(error) };
  }
}

async function readStream(run: RunAtWork, stream: RunStream): Promise<Ending | Question> {
  const { signal } = run.callbacks;
  const { fullStream } = stream;
  // Caught in followRun, where it becomes a failed ending.
  if (!fullStream) throw new Error('Supervisor agent returned no stream');
  for await (const event of readStreamChunks(fullStream, signal)) {
    const end = handleEvent(run, event);
    // The first ending or question stops the reading, and events after it in this stream are not
    // handled.
    if (end) return end;
  }
  // Reached when the stream runs out without an ending of its own. The answer is asked for only if
  // nobody has aborted, and its end decides between completed and cut.
  return signal.aborted ? ABORTED : judgeEnd(run, (await stream.answer()).end);
}

function handleEvent(run: RunAtWork, event: StreamEvent): Ending | Question | undefined {
  const { type, payload } = event;
  switch (type) {
    case 'tool-output': {
      const output = payload.output as StreamEvent | undefined;
      if (!isPlainObject(output)) return undefined;
      // The call id tells the bridge which delegation the output belongs to. The output itself
      // does not go to the orchestrator's reply, apart from the notice below.
      run.delegations.bridge.push(String(payload.toolCallId), output);
      // The orchestrator's reply also tells of the waits of those who work for it.
      const notice = toGatewayNotice(output);
      if (notice) run.reply.add(notice);
      return undefined;
    }
    case 'data-om-activation': {
      const notice = normalizeOmActivation(payload);
      if (notice) run.memoryNotices.push(notice);
      else console.warn(`[om-notice] skip malformed activation runId=${run.runId}`);
      // Malformed or not, a memory notice does not end the run.
      return undefined;
    }
    case 'tool-call-approval':
    case 'tool-call-suspended':
      return event as Question;
    case 'error': {
      const error = extractStreamErrorMessage(event) ?? 'unknown error';
      return { status: 'failed', message: 'Stream error', error };
    }
    case 'abort':
      return ABORTED;
    default:
      // Every other kind of event, such as text, is left to the reply to interpret.
      run.reply.hear(event);
      return undefined;
  }
}

/** A run that ends in the middle of its work, or of its words, has not completed. */
function judgeEnd({ delegations, reply }: RunAtWork, end: AnswerEnd): Ending {
  const cut = explainCut(end, reply.parts);
  if (!cut) return COMPLETED;
  const { failedStep } = delegations;
  // The stage is named only if the answer is unfinished, a step has failed and that step belongs
  // to a known stage. If one of these is missing, the general explanation of the cut is used.
  const labelKey =
    end === 'unfinished' && failedStep && findStageByAgentId(normalizeAgentId(failedStep))?.labelKey;
  const error = labelKey
    ? translateMain('chatRuns.stepNotFinished', { stage: translateMain(labelKey) })
    : cut;
  return { status: 'failed', message: 'Supervisor run was cut', error };
}

/** Asks the user, and goes on with the run. Without an answer the run waits in storage. */
async function answerQuestion(run: RunAtWork, { type, payload }: Question): Promise<RunStream | Ending> {
  const { agent, runId, options } = run;
  const toolCallId = String(payload.toolCallId);
  const toolName = String(payload.toolName);
  if (type === 'tool-call-suspended') {
    const suspension = { toolCallId, toolName, suspendPayload: payload.suspendPayload };
    const answer = await waitForUser(run, suspension, () => askToAnswer(run, suspension));
    if ('status' in answer) return answer;
    // Happens only once an answer is there, and before the run resumes. The approval path below
    // has no such step.
    returnAttempts(run.delegations);
    return agent.resume(answer.value, { runId, toolCallId }, options);
  }
  const args = toArgumentText(payload.args);
  const content = formatToolArgsPreview(toolName, args);
  // That of a sub-agent stands in its own talk.
  if (!payload.askedBy) run.reply.add({ type: 'tool-call', toolName, toolCallId, content });
  const suspension = { toolCallId, toolName, suspendPayload: {} };
  const answer = await waitForUser(run, suspension, () => askToApprove(run, payload, args));
  if ('status' in answer) return answer;
  // A refusal is an answer too: false does not end the run but sends it on through decline, so the
  // agent can react.
  return answer.value
    ? agent.approve({ runId, toolCallId }, options)
    : agent.decline({ runId, toolCallId }, options);
}

async function waitForUser<Value>(
  { callbacks }: RunAtWork,
  suspension: PendingSuspension,
  ask: () => Promise<Value>,
): Promise<{ value: Value } | Ending> {
  try {
    // The answer is wrapped so that "status" in the result can only mean an ending. An answer that
    // is itself an object with a status field stays inside "value", and a plain false gets through
    // as well.
    return { value: await unlessAborted(callbacks.signal, ask()) };
  } catch (error) {
    if (callbacks.signal.aborted) return ABORTED;
    console.error('[supervisor] A question found nobody to answer it:', error);
    // An ask that fails without an abort leaves the question open. The suspension goes along in
    // the ending, so the caller knows which tool call still waits.
    return { status: 'suspended', message: 'Supervisor run waits for the user', suspension };
  }
}

async function askToApprove(run: RunAtWork, call: Question['payload'], text: string): Promise<boolean> {
  const { projectId, stageId, streamId, runId, callbacks, delegations } = run;
  const toolName = String(call.toolName);
  // The kind of tool is checked first, so a call that concerns the user alone reaches him even in
  // a project that approves automatically.
  if (!concernsUserAlone(toolName) && (await readProjectAutoApprove(projectId))) return true;
  return callbacks.approveTool({
    projectId,
    stageId,
    streamId,
    runId,
    toolCallId: String(call.toolCallId),
    toolName,
    args: buildApprovalArgsPreview(toolName, text),
    ...(await describeCall(delegations, call)),
  });
}

async function askToAnswer(run: RunAtWork, suspension: PendingSuspension): Promise<unknown> {
  const { projectId, stageId, streamId, runId, callbacks } = run;
  // Gives something falsy both when automatic approval is off and when there is no ready answer
  // for this suspension; in either case the user is asked.
  const answer = (await readProjectAutoApprove(projectId)) && autoApproveResumeData(suspension);
  return answer || callbacks.answerSuspension({ projectId, stageId, streamId, runId, ...suspension });
}

function toArgumentText(args: unknown): string {
  // Text is passed on as it is, since stringifying it again would put it in quotes. Missing
  // arguments become "{}".
  return typeof args === 'string' ? args : JSON.stringify(args ?? {});
}
