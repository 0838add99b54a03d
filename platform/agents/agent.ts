import { randomUUID } from 'node:crypto';
import type { Agent, AgentConfig } from './AgentConfig';
import type { Memory } from './memory/memory';
import { RESOURCE_ID_KEY, THREAD_ID_KEY } from './names';
import type { Parking } from './RunRegistry';
import { AgentRun, onGivenUp } from './run/AgentRun';
import { closeDelegations } from './run/delegation';
import { describeParked, dropParked, findParked, giveUpParked, park, parkedRun, unpark } from './run/parking';
import { prepareTurn, type Turn } from './run/turn';
import { startSpan } from './spans/spans';
import { type Answer, type Call, type MemoryPlace, newRunState, type RunEntry, type RunState } from './state';
import type { InputMessage, RunOptions, RunStream } from './types/runs';
import { withoutLargeMedia } from './withoutMedia';

/** An agent serves any number of runs at once; all that belongs to one request comes with the call. */
export function createAgent(config: AgentConfig): Agent {
  return {
    id: config.id,
    name: config.name,
    config,
    getMemory: () => config.memory,
    stream: (messages, options) => start(config, messages, options),
    approve: (call, options) => goOn(config, { kind: 'approve', ...call }, options),
    decline: (call, options) => goOn(config, { kind: 'decline', ...call }, options),
    resume: (data, run, options) => goOn(config, { kind: 'resume', data, ...run }, options),
    waitingRun: (runId) => {
      const parking = parkedRun(config, runId);
      return parking && describeParked(parking);
    },
    giveUp: async (runId, { delegation } = {}) => giveUpParked(config, runId, delegation),
  };
}

async function start(
  config: AgentConfig,
  messages: InputMessage[],
  options: RunOptions = {},
): Promise<RunStream> {
  const state = newRunState();
  state.thread = memoryPlace(options);
  state.ownHistory = options.ownHistory ?? messages.filter(({ role }) => role !== 'system').length > 1;
  const run = new AgentRun(randomUUID(), config.memory.runs, options);
  try {
    const turn = await prepare(config, run, state, options);
    state.transcript = openTranscript(messages, recall(config.memory, state, options), state.thread?.turnId);
    const request = state.transcript.find((entry) => entry.kind === 'request');
    if (request) config.memory.remember(state.thread, request);
    run.emit('start', {});
    work(run, turn, options);
    return run.stream(state);
  } catch (error) {
    run.dispose();
    throw error;
  }
}

type GivenAnswer =
  | { kind: 'approve' | 'decline'; runId: string; toolCallId: string }
  | { kind: 'resume'; data: unknown; runId: string; toolCallId?: string };

/** Takes the parked state, and everything else from this call: the callbacks of the earlier one belong to a dead turn. */
async function goOn(config: AgentConfig, given: GivenAnswer, options: RunOptions = {}): Promise<RunStream> {
  const { memory } = config;
  const { answering, closing } = memory.runs;
  const parking = findParked(config, given);
  const { runId, state, question } = parking;
  // Stored by an earlier version.
  state.end ??= 'unfinished';
  if (answering.has(runId)) throw new Error(`The question of run ${runId} is being answered already.`);
  answering.add(runId);
  const run = new AgentRun(runId, memory.runs, options);
  const { requestContext } = run.scope;
  for (const [key, value] of Object.entries(parking.requestContext)) {
    if (!requestContext.has(key)) requestContext.set(key, value);
  }
  try {
    const turn = await prepare(config, run, state, options);
    // The program is ending: the question stays, for its next start.
    closing.signal.throwIfAborted();
    // Somebody else may have given the run up meanwhile, and with it the question.
    if (!run.scope.signal.aborted) findParked(config, given);
    const place = memoryPlace(options);
    // The turn stays the one that the run began with.
    if (place) state.thread = { ...state.thread, ...place };
    unpark(memory, parking);
    work(run, turn, options, { ...given, toolCallId: question.toolCallId });
    return run.stream(state);
  } catch (error) {
    run.dispose();
    throw error;
  } finally {
    answering.delete(runId);
  }
}

function prepare(config: AgentConfig, run: AgentRun, state: RunState, options: RunOptions): Promise<Turn> {
  const { delegation, scorers, customContext, maxSteps, toolsets, serverTools } = options;
  const onIteration = options.onIteration?.bind(options);
  return prepareTurn(config, {
    state,
    scope: run.scope,
    callbacks: { delegation, onIteration, scorers, customContext },
    maxSteps,
    toolsets,
    serverTools,
    jsonObject: options.responseFormat === 'json_object',
    emit: run.emit,
    settled: run.settled,
  });
}

function work(run: AgentRun, turn: Turn, options: RunOptions, answer?: Answer): void {
  const { working } = run.runs;
  const atWork = {
    threadId: turn.state.thread?.threadId,
    signal: run.scope.signal,
    done: drive(run, turn, options, answer).finally(() => working.delete(atWork)),
  };
  working.add(atWork);
}

/** Works by itself, in the asynchronous context of the call that started it. Never rejects. */
async function drive(run: AgentRun, turn: Turn, options: RunOptions, answer?: Answer): Promise<void> {
  const { config, state, scope } = turn;
  const { memory } = config;
  const span = startSpan(scope.recorder, 'agent_run', state.thread, () => ({
    agent: config.id,
    request: state.transcript.find((entry) => entry.kind === 'request')?.text,
  }));
  let failure: unknown;
  try {
    const question = await scope.work(turn, answer);
    scope.signal.throwIfAborted();
    if (question) {
      const parking: Parking = {
        runId: scope.runId,
        agentId: config.id,
        state,
        question,
        requestContext: scope.requestContext.texts(),
        asker: {
          delegation: options.delegation,
          release: onGivenUp(run.runs, options, () => dropParked(memory, parking)),
        },
      };
      park(config, parking);
      run.ask(question);
    } else {
      run.done(state.end);
    }
  } catch (error) {
    failure = error;
    run.fail(error);
    if (!run.runs.closing.signal.aborted) closeDelegations(state, scope.runId, options.delegation);
  } finally {
    span.end({ output: state.reply, error: failure });
    // What only its own turns recall has no later reader who would need notes.
    if (options.memory?.turnsOf === undefined) memory.idle(state);
  }
}

function memoryPlace({ memory, requestContext }: RunOptions): MemoryPlace | undefined {
  if (memory) {
    const { thread: threadId, resource: resourceId, turn: turnId } = memory;
    return { threadId, resourceId, ...(turnId && { turnId }) };
  }
  const threadId = requestContext?.text(THREAD_ID_KEY);
  const resourceId = requestContext?.text(RESOURCE_ID_KEY);
  return threadId && resourceId ? { threadId, resourceId } : undefined;
}

function recall(memory: Memory, { thread, ownHistory }: RunState, options: RunOptions): RunEntry[] {
  if (!thread || ownHistory) return [];
  memory.reopen(thread);
  const entries = memory.recall(thread.threadId);
  const { turnsOf, callsOf, alsoCallsTo = [] } = options.memory ?? {};
  if (turnsOf !== undefined) return withoutOtherTurns(entries, turnsOf);
  return callsOf === undefined ? entries : withoutOtherCalls(entries, callsOf, alsoCallsTo);
}

function withoutOtherTurns(entries: RunEntry[], turnsOf: string): RunEntry[] {
  const isOwn = ({ turnId }: RunEntry) => turnId?.startsWith(turnsOf) ?? false;
  // Notes may stand for the beginning of a long turn.
  return entries.some(isOwn) ? entries.filter((entry) => entry.kind === 'observations' || isOwn(entry)) : [];
}

function withoutOtherCalls(entries: RunEntry[], callsOf: string, alsoCallsTo: readonly string[]): RunEntry[] {
  const isDecision = ({ name, phase }: Call) =>
    alsoCallsTo.includes(name) || (phase.at === 'end' && phase.status === 'declined');
  return entries.flatMap((entry, at) => {
    if (!entry.calls || entry.turnId?.startsWith(callsOf)) return entry;
    if (hasNoLastWord(entries, at)) return entry;
    const calls = entry.calls.filter(isDecision);
    if (calls.length > 0) return { ...entry, calls };
    return entry.text ? { ...entry, calls: undefined } : [];
  });
}

/** Whether the turn of an entry has no last word. */
function hasNoLastWord(entries: RunEntry[], at: number): boolean {
  const next = entries.findIndex(({ role }, index) => index > at && role === 'user');
  const last = entries.at(next < 0 ? -1 : next - 1);
  return Boolean(last?.calls || last?.isBrokenOff);
}

/** Else the last result is the last word, which may say that all attempts have failed. */
const ASKED_AGAIN =
  'The reply ended here without success, and the user asks for it again. Go on; what is done stays done.';

/**
 * The messages as given, with what the thread holds before the first that is no system message. A question that the
 * thread holds already stands there, with the calls that were made for it.
 */
function openTranscript(messages: InputMessage[], recalled: RunEntry[], turnId?: string): RunEntry[] {
  const transcript = messages.map(
    ({ role, content }): RunEntry => ({ role, text: withoutLargeMedia(content ?? '') }),
  );
  const request = transcript.findLast((entry) => entry.role === 'user');
  const known = turnId && recalled.find((entry) => entry.role === 'user' && entry.turnId === turnId);
  const first = transcript.findIndex((entry) => entry.role !== 'system');
  if (known && request) {
    // What is told along with the question stays right before it.
    const along = transcript.splice(first).filter((entry) => entry !== request);
    // A long one is recalled shortened.
    Object.assign(known, { kind: 'request', text: request.text });
    const begun: RunEntry[] =
      recalled.at(-1) === known ? [] : [{ role: 'user', text: ASKED_AGAIN, kind: 'feedback' }];
    return [...transcript, ...recalled.toSpliced(recalled.indexOf(known), 0, ...along), ...begun];
  }
  if (request) request.kind = 'request';
  return transcript.toSpliced(first < 0 ? transcript.length : first, 0, ...recalled);
}
