import { randomUUID } from 'node:crypto';
import { asError, messageOf } from '../../errors';
import type { Agent } from '../AgentConfig';
import { DELEGATION_TOOL_PREFIX } from '../names';
import {
  type Answer,
  type Call,
  type DelegationState,
  newRunState,
  openStep,
  type Question,
  type RunEntry,
  type RunState,
} from '../state';
import type { AnswerEnd, ConversationMessage, DelegationHooks, DelegationReport } from '../types/runs';
import { jsonWithoutLargeMedia, withoutLargeMedia } from '../withoutMedia';
import { type DelegationInput, readDelegationInput } from './delegationTool';
import { finishCall } from './finishCall';
import { callHook, prepareTurn, type Turn } from './turn';

/** How far the calls of a step have come. */
export interface CallsOutcome {
  question?: Question;
  /** A delegation has ended the run. */
  stopped?: boolean;
}

/** Those that the hooks of this process know; one that an earlier process began is not among them. */
const announced = new WeakSet<DelegationState>();

type StartVerdict = Awaited<ReturnType<NonNullable<DelegationHooks['onStart']>>>;

/** Carries out a call of an "agent-<key>" tool, from its start or from the answer to a question within it. */
export async function delegate(turn: Turn, call: Call, answer?: Answer): Promise<CallsOutcome> {
  const target = turn.subAgents.get(call.name);
  if (!target) return {};
  const { key, agent } = target;
  const waited = call.phase.at === 'delegation' ? call.phase.delegation : undefined;
  if (waited) await announce(turn, call, key, waited);
  const delegation = waited ?? (await begin(turn, call, key));
  if ('refusal' in delegation) {
    const text = `[Delegation Rejected] ${delegation.refusal}`;
    return complete(turn, call, key, { text, toolResults: [] });
  }
  announced.add(delegation);
  call.phase = { at: 'delegation', delegation };
  let failure: Error | undefined;
  try {
    const question = await runSubAgent(turn, call, delegation, agent, waited && answer);
    if (question) {
      if (!delegation.asked.includes(question.toolCallId)) delegation.asked.push(question.toolCallId);
      return { question: { askedBy: key, ...question } };
    }
  } catch (error) {
    turn.scope.signal.throwIfAborted();
    failure = asError(error);
  }
  const { lastText: text, end } = delegation.state;
  const { results: toolResults } = delegation;
  return complete(
    turn,
    call,
    key,
    failure ? { text, toolResults, error: failure } : { text, toolResults, end },
  );
}

/** Why an answer is not all that the sub-agent had to say. */
const SHORTFALLS: Record<AnswerEnd, string> = {
  whole: '',
  cut: '(The answer was cut off at the greatest length of the model.)',
  filtered: '(The model service has held back the answer, or a part of it.)',
  empty: '(The agent ended without a word.)',
  unfinished: '(The agent was stopped in the middle of its work, at its limit of steps.)',
};

/** Makes the sub-agent's state, unless the start hook refuses. */
async function begin(turn: Turn, call: Call, key: string): Promise<DelegationState | { refusal: string }> {
  const input = readDelegationInput(call.args);
  const context = filterConversation(turn, key);
  const verdict = await askStart(turn, call, key, input.prompt);
  if (!verdict.proceed) return { refusal: verdict.reason };

  const state = subAgentState(turn, key, input);
  const text = withoutLargeMedia(verdict.prompt ?? input.prompt);
  const prompt: RunEntry = { role: 'user', text, kind: 'request' };
  for (const { role, content } of context) {
    state.transcript.push({ role: role === 'assistant' ? 'assistant' : 'user', text: content });
  }
  state.transcript.push(prompt);
  turn.config.memory.remember(state.thread, prompt);
  return {
    instructions: input.instructions,
    maxSteps: verdict.maxSteps ?? input.maxSteps,
    state,
    results: [],
    asked: [],
  };
}

/** A start hook that raises refuses. */
async function askStart(turn: Turn, call: Call, key: string, prompt: string): Promise<StartVerdict> {
  const { delegation: hooks } = turn.callbacks;
  if (!hooks?.onStart) return { proceed: true };
  const request = { agentKey: key, prompt, runId: turn.scope.runId, toolCallId: call.id };
  let asked: Promise<StartVerdict> | undefined;
  try {
    return await callHook(turn, () => {
      asked = hooks.onStart?.(request) as Promise<StartVerdict>;
      return asked;
    });
  } catch (error) {
    if (!turn.scope.signal.aborted) {
      return { proceed: false, reason: messageOf(error) };
    }
    // What the hook begins all the same must be ended.
    asked?.then(
      (late) => void (late.proceed && tellAborted(hooks, idsOf(turn.scope.runId, call), [])),
      () => {},
    );
    throw error;
  }
}

/** Tells the hooks that a delegation goes on. A hook that raises does not keep it from that. */
async function announce(turn: Turn, call: Call, key: string, delegation: DelegationState): Promise<void> {
  const { delegation: hooks } = turn.callbacks;
  if (!hooks?.onResume) return;
  try {
    await callHook(turn, async () => hooks.onResume?.(resumption(turn.scope.runId, call, delegation)));
  } catch (error) {
    turn.scope.signal.throwIfAborted();
    console.error(`[agents] The hook for the return of the delegation to ${key} failed:`, error);
  }
}

function resumption(runId: string, call: Call, delegation: DelegationState) {
  const restored = !announced.has(delegation);
  announced.add(delegation);
  const prompt = delegation.state.transcript.find(({ kind }) => kind === 'request')?.text ?? '';
  return { ...idsOf(runId, call), prompt, restored };
}

function idsOf(runId: string, call: Call) {
  return { agentKey: call.name.slice(DELEGATION_TOOL_PREFIX.length), runId, toolCallId: call.id };
}

async function runSubAgent(
  turn: Turn,
  call: Call,
  delegation: DelegationState,
  agent: Agent,
  answer?: Answer,
) {
  const { scope } = turn;
  const nested = await scope.wait(
    prepareTurn(agent.config, {
      scope,
      state: delegation.state,
      callbacks: {},
      maxSteps: delegation.maxSteps,
      moreInstructions: delegation.instructions,
      results: delegation.results,
      settled: turn.settled,
      emit: (type, payload) => {
        if (type === 'tool-result' && delegation.asked.includes(String(payload.toolCallId)))
          turn.emit(type, payload);
        turn.emit('tool-output', {
          toolCallId: call.id,
          output: { type, runId: scope.runId, from: 'AGENT', payload },
        });
      },
    }),
  );
  return scope.work(nested, answer);
}

/** Asks the completion hook, and gives the call its result with the hook's feedback for the model. */
async function complete(
  turn: Turn,
  call: Call,
  key: string,
  outcome: Pick<DelegationReport, 'text' | 'end' | 'toolResults' | 'error'>,
): Promise<CallsOutcome> {
  const { delegation: hooks } = turn.callbacks;
  let stopped = false;
  let verdict: Awaited<ReturnType<NonNullable<DelegationHooks['onComplete']>>>;
  if (hooks?.onComplete) {
    const stopLoop = () => {
      stopped = true;
    };
    const report = {
      agentKey: key,
      runId: turn.scope.runId,
      toolCallId: call.id,
      ...outcome,
      stopLoop,
    };
    const ask = async () => {
      // The hook knows of the end from here on, so an abort need not tell it again.
      call.phase = { at: 'interrupted' };
      return hooks.onComplete?.(report);
    };
    try {
      verdict = await callHook(turn, ask);
    } catch (failure) {
      turn.scope.signal.throwIfAborted();
      console.error('[agents] The completion hook of a delegation failed:', failure);
    }
  }
  const { feedback, success, isUnchanged } = verdict ?? {};
  const result = describeOutcome(outcome, success);
  // What an agent says of work that is refused may be anything but the reason.
  const words = success === false ? [feedback, result.text] : [result.text, feedback];
  const text = words.filter(Boolean).join('\n\n');
  const output = jsonWithoutLargeMedia({ ...result, text });
  finishCall(turn, call, result, 'complete', { output, hasFailed: !result.success, isUnchanged });
  return { stopped };
}

/** What the agent hears of a delegation; nothing of success when it never began. */
function describeOutcome(
  { text, end, error }: Pick<DelegationReport, 'text' | 'end' | 'error'>,
  judged: boolean | undefined,
): { success?: boolean; text: string } {
  if (error) return { success: false, text: error.message };
  if (!end) return { text };
  const success = judged ?? end === 'whole';
  return { success, text: success ? text : [text, SHORTFALLS[end]].filter(Boolean).join('\n\n') };
}

/** After an abort: tells the hooks, once, of the end of every delegation that was at work, or waited for the user. */
export function closeDelegations(state: RunState, runId: string, hooks: DelegationHooks | undefined): void {
  for (const call of openStep(state)?.calls ?? []) {
    if (call.phase.at !== 'delegation') continue;
    const { delegation } = call.phase;
    call.phase = { at: 'interrupted' };
    const restored = announced.has(delegation) ? undefined : resumption(runId, call, delegation);
    void tellAborted(hooks, idsOf(runId, call), delegation.results, restored);
  }
}

/** Of a delegation that the hooks do not know yet, they first hear that it was there. */
async function tellAborted(
  hooks: DelegationHooks | undefined,
  ids: ReturnType<typeof idsOf>,
  toolResults: DelegationState['results'],
  restored?: ReturnType<typeof resumption>,
): Promise<void> {
  const error = new Error('The run was aborted.');
  try {
    if (restored) await hooks?.onResume?.(restored);
    await hooks?.onComplete?.({ ...ids, text: '', toolResults, error, stopLoop: () => {} });
  } catch (failure) {
    console.error('[agents] The hooks of an aborted delegation failed:', failure);
  }
}

/** The conversation for a sub-agent. Plain texts only: a cut between a call and its result makes gateways refuse it. */
function filterConversation(turn: Turn, key: string): ConversationMessage[] {
  const conversation = turn.state.transcript
    .filter(({ role, kind, text }) => role !== 'system' && kind !== 'feedback' && text.trim())
    .map(({ role, text }) => ({ role, content: text }));
  try {
    return turn.callbacks.delegation?.filterMessages?.(conversation, key) ?? conversation;
  } catch (error) {
    console.error('[agents] The message filter of a delegation failed:', error);
    return conversation;
  }
}

/** A thread of its own below the supervisor's, or the one the model names when it is this sub-agent's. */
function subAgentState(turn: Turn, key: string, input: DelegationInput): RunState {
  const { thread: parent } = turn.state;
  const { memory } = turn.config;
  const state = newRunState();
  if (!parent) return state;
  const resourceId = `${parent.resourceId}-${key}`;
  const { threadId: named } = input;
  const known = named && memory.storage.threadResource(named) === resourceId ? named : undefined;
  const threadId = known ?? `${parent.threadId}/${key}-${randomUUID().slice(0, 8)}`;
  return {
    ...state,
    thread: { ...parent, threadId, resourceId },
    transcript: known ? memory.recall(known) : [],
  };
}
