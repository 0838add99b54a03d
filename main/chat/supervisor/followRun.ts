import type { ContextMemoryNotice, StreamChunk } from '../../../common/chat';
import {
  autoApproveResumeData,
  extractStreamErrorMessage,
  readStreamChunks,
  toGatewayNotice,
} from '../../../common/chat';
import { isPlainObject } from '../../../common/json';
import { findStageByAgentId, normalizeAgentId } from '../../../common/pipeline';
import {
  type Agent,
  type RunOptions,
  type RunStream,
  type StreamEvent,
  unlessAborted,
} from '../../../platform/agents';
import { explainFailure, translateMain } from '../../requests';
import { explainCut } from '../explainCut';
import type { DelegationRun } from './delegation/DelegationRun';
import { normalizeOmActivation } from './memoryNotices';
import { readProjectAutoApprove } from './readProjectAutoApprove';
import type { SupervisorReply } from './SupervisorReply';
import { buildApprovalArgsPreview, formatToolArgsPreview } from './toolArgsPreview';
import { toJsonText, toStreamChunk } from './toStreamChunk';
import type { PendingSuspension, SupervisorRunCallbacks, SupervisorStreamResult } from './types';

/** A run of the orchestrator while its stream is read. */
export interface RunAtWork {
  projectId: string;
  stageId: string;
  streamId: string;
  runId: string;
  agent: Agent;
  /** For the run and every continuation of it. */
  options: RunOptions;
  reply: SupervisorReply;
  delegations: DelegationRun;
  /** The model speaks anew; its words are no part of the sentence before. */
  isNewStep?: boolean;
  /** What the run's memory has condensed. */
  memoryNotices: ContextMemoryNotice[];
  callbacks: SupervisorRunCallbacks;
}

type Ending = Omit<SupervisorStreamResult, 'runId'>;
type Question = StreamEvent & { type: 'tool-call-approval' | 'tool-call-suspended' };

const ABORTED: Ending = { status: 'aborted', message: 'Supervisor stream aborted' };
const COMPLETED: Ending = { status: 'completed', message: 'Supervisor stream completed' };

/** Reads a run to its end, through all questions to the user. Never rejects. */
export async function followRun(run: RunAtWork, first: RunStream): Promise<Ending> {
  const { signal } = run.callbacks;
  try {
    for (let stream = first; ; ) {
      const end = await readStream(run, stream);
      if ('status' in end) return end;
      // The question may outlive this process, and the reply must be there then.
      run.reply.save();
      const next = await answerQuestion(run, end);
      if ('status' in next) return next;
      stream = next;
    }
  } catch (error) {
    if (signal.aborted) return ABORTED;
    console.error(`[supervisor:stream:fail] runId=${run.runId}`, error);
    return { status: 'failed', message: 'Stream consumption failed', error: explainFailure(error) };
  }
}

async function readStream(run: RunAtWork, { fullStream }: RunStream): Promise<Ending | Question> {
  const { signal } = run.callbacks;
  if (!fullStream) throw new Error('Supervisor agent returned no stream');
  for await (const event of readStreamChunks(fullStream, signal)) {
    const end = handleEvent(run, event);
    if (end) return end;
  }
  return signal.aborted ? ABORTED : COMPLETED;
}

function handleEvent(run: RunAtWork, event: StreamEvent): Ending | Question | undefined {
  const { type, payload } = event;
  switch (type) {
    case 'step-start':
      run.isNewStep = true;
      return undefined;
    case 'text-delta':
    case 'tool-call':
    case 'tool-result': {
      const chunk = toStreamChunk(event);
      if (chunk) showChunk(run, run.isNewStep ? asNewParagraph(run.reply, chunk) : chunk);
      if (chunk) run.isNewStep = false;
      return undefined;
    }
    case 'tool-output': {
      const output = payload.output as StreamEvent | undefined;
      if (!isPlainObject(output)) return undefined;
      run.delegations.bridge.push(String(payload.toolCallId), output);
      return showGatewayNotice(run, output);
    }
    case 'data-om-activation': {
      const notice = normalizeOmActivation(payload);
      if (notice) run.memoryNotices.push(notice);
      else console.warn(`[om-notice] skip malformed activation runId=${run.runId}`);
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
    case 'finish':
      return findCut(run, event);
    default:
      return showGatewayNotice(run, event);
  }
}

/** A run that ends in the middle of its work, or of its words, has not completed. */
function findCut({ delegations }: RunAtWork, event: StreamEvent): Ending | undefined {
  const cut = explainCut(event);
  if (!cut) return undefined;
  const { failedStep } = delegations;
  const labelKey =
    event.payload.finishReason === 'tool-calls' &&
    failedStep &&
    findStageByAgentId(normalizeAgentId(failedStep))?.labelKey;
  const error = labelKey
    ? translateMain('chatRuns.stepNotFinished', { stage: translateMain(labelKey) })
    : cut;
  return { status: 'failed', message: 'Supervisor run was cut', error };
}

/** One that was sent back to go on begins right after its own last word. */
function asNewParagraph({ parts }: SupervisorReply, chunk: StreamChunk): StreamChunk {
  const isContinued = chunk.type === 'text' && parts.at(-1)?.type === 'text';
  return isContinued ? { ...chunk, content: `\n\n${chunk.content}` } : chunk;
}

/** The orchestrator's reply also tells of the waits of those who work for it. */
function showGatewayNotice(run: RunAtWork, event: StreamEvent): undefined {
  const notice = toGatewayNotice(event);
  if (notice) showChunk(run, notice);
}

/** Puts a chunk into the reply and before the user. */
export function showChunk(
  { reply, callbacks }: Pick<RunAtWork, 'reply' | 'callbacks'>,
  chunk: StreamChunk,
): void {
  reply.add(chunk);
  if (chunk.type !== 'text') reply.saveSoon();
  callbacks.sendChunk(chunk);
}

/** Asks the user, and goes on with the run. Without an answer the run waits in storage. */
async function answerQuestion(run: RunAtWork, { type, payload }: Question): Promise<RunStream | Ending> {
  const { agent, runId, options } = run;
  const toolCallId = String(payload.toolCallId);
  const toolName = String(payload.toolName);
  if (type === 'tool-call-suspended') {
    const suspension = { toolCallId, toolName, suspendPayload: payload.suspendPayload };
    const answer = await waitForUser(run, suspension, () => askToAnswer(run, suspension));
    return 'status' in answer ? answer : agent.resume(answer.value, { runId, toolCallId }, options);
  }
  const args = toArgumentText(payload.args);
  showChunk(run, { type: 'tool-call', toolName, toolCallId, content: formatToolArgsPreview(toolName, args) });
  const suspension = { toolCallId, toolName, suspendPayload: {} };
  const answer = await waitForUser(run, suspension, () => askToApprove(run, toolCallId, toolName, args));
  if ('status' in answer) return answer;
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
    return { value: await unlessAborted(callbacks.signal, ask()) };
  } catch (error) {
    if (callbacks.signal.aborted) return ABORTED;
    console.error('[supervisor] A question found nobody to answer it:', error);
    return { status: 'suspended', message: 'Supervisor run waits for the user', suspension };
  }
}

async function askToApprove(
  run: RunAtWork,
  toolCallId: string,
  toolName: string,
  args: string,
): Promise<boolean> {
  const { projectId, stageId, streamId, runId, callbacks } = run;
  if (await readProjectAutoApprove(projectId)) return true;
  const preview = buildApprovalArgsPreview(toolName, args);
  return callbacks.approveTool({ projectId, stageId, streamId, runId, toolCallId, toolName, args: preview });
}

async function askToAnswer(run: RunAtWork, suspension: PendingSuspension): Promise<unknown> {
  const { projectId, stageId, streamId, runId, callbacks } = run;
  if (await readProjectAutoApprove(projectId)) return autoApproveResumeData(suspension);
  return callbacks.answerSuspension({ projectId, stageId, streamId, runId, ...suspension });
}

function toArgumentText(args: unknown): string {
  return typeof args === 'string' ? args : toJsonText(args);
}
