import { randomUUID } from 'node:crypto';
import { messageOf } from '../../errors';
import type { ModelEnd } from '../model/answerEnd';
import { type ModelPart, streamModelStep } from '../model/client';
import { takesPictures } from '../model/pictures';
import { toWireMessages, withoutPictures } from '../model/wire';
import { type Span, startSpan } from '../spans/spans';
import { type Answer, type Call, openStep, type Question, type RunEntry, type RunState } from '../state';
import type { GatewayWait } from '../types/models';
import type { AnswerEnd } from '../types/runs';
import { withoutLargeMedia } from '../withoutMedia';
import { picturesIn } from './pictures';
import { settleCalls } from './settleCalls';
import { callHook, type Turn } from './turn';

/** The same feedback is given at most this often without a tool call in between. */
const MOST_REPEATS = 2;

/** Model step, tool calls, callbacks, and again, until the run is done or has a question for the user. */
export async function runSteps(turn: Turn, answer?: Answer): Promise<Question | undefined> {
  const { state, scope, config } = turn;
  const { memory } = config;
  const generation = startSpan(scope.recorder, 'model_generation', state.thread, () => ({
    agent: config.id,
    model: turn.endpoint.id,
  }));
  const replyBefore = state.reply.length;
  try {
    scope.signal.throwIfAborted();
    if (openStep(state)) await renewTools(turn);
    for (let step = openStep(state), given = answer; ; step = undefined, given = undefined) {
      if (!step) {
        await memory.makeRoom(turn);
        step = await modelStep(turn);
        // Before its calls begin, and again as each one ends: whatever breaks the run off, the next turn should know of it.
        memory.remember(state.thread, step);
      }
      const outcome = await settleCalls(turn, step, given);
      if (outcome.question) return outcome.question;
      turn.emit('step-finish', {});
      if (outcome.stopped) return undefined;
      if (wasCutAgain(state)) {
        state.end = 'cut';
        return undefined;
      }
      if (!(await goesOn(turn, step))) return undefined;
    }
  } finally {
    generation.end({ output: state.reply.slice(replyBefore) });
  }
}

async function modelStep(turn: Turn, options: { closing?: boolean } = {}): Promise<RunEntry> {
  const { state, scope, endpoint } = turn;
  const step: RunEntry = { role: 'assistant', text: '' };
  if (!options.closing) await renewTools(turn);
  const pictures = picturesIn(state.transcript);
  const whole = toWireMessages(
    [{ role: 'system', text: turn.instructions }, ...state.transcript],
    (call) => pictures.get(call) ?? [],
  );
  const messages = withoutPictures(whole);
  const hasPictures = pictures.size > 0 && turn.showsPictures && takesPictures(endpoint);
  const sent = hasPictures ? whole : messages;
  const request = {
    endpoint,
    messages: turn.instructions ? sent : sent.slice(1),
    hasPictures,
    tools: options.closing ? [] : turn.tools.wire,
    jsonObject: turn.jsonObject,
    signal: scope.signal,
    patienceMs: scope.patienceMs,
    clock: scope.idle,
  };
  if (!options.closing) {
    state.iteration += 1;
    state.idleSteps = (state.idleSteps ?? 0) + 1;
  }
  turn.emit('step-start', { iteration: state.iteration });
  const span = startSpan(scope.recorder, 'model_step', state.thread, () => ({
    model: endpoint.id,
    messages,
  }));
  const chunks = new ChunkSpans(turn);
  let isLastCallCut = false;
  try {
    for await (const part of streamModelStep(request)) {
      chunks.see(part);
      if (part.type === 'wait') {
        const { type: _, ...wait } = part;
        step.reasoning = undefined;
        turn.emit('gateway-wait', wait satisfies GatewayWait);
      } else if (part.type === 'back') {
        turn.emit('gateway-back', {});
      } else if (part.type === 'text') {
        step.text += part.text;
        state.reply += part.text;
        turn.emit('text-delta', { text: part.text });
      } else if (part.type === 'text-taken-back') {
        state.reply = state.reply.slice(0, state.reply.length - step.text.length);
        turn.emit('text-taken-back', { text: step.text });
        step.text = '';
      } else if (part.type === 'reasoning') {
        step.reasoning = (step.reasoning ?? '') + part.text;
        step.reasoningField = part.field ?? '';
        turn.emit('reasoning-delta', { text: part.text });
      } else if (part.type === 'finish') {
        // Some services say that all is there.
        if (part.end === 'cut' || isLastCallCut) tellOfCut(step);
        state.end = endOf(step, part.end);
      } else if (!options.closing) {
        isLastCallCut = endsInTheMiddle(part.args);
        const call = readCall(turn, part);
        step.calls = [...(step.calls ?? []), call];
        turn.emit('tool-call', { toolCallId: call.id, toolName: call.name, args: call.args });
      }
    }
  } catch (error) {
    span.end({ output: step, error });
    // Its calls have not begun, and are nothing to know of.
    const said: RunEntry = { ...step, calls: undefined, isBrokenOff: true };
    if (step.text) turn.config.memory.remember(state.thread, said);
    throw error;
  } finally {
    chunks.end();
  }
  span.end({ output: step });
  turn.jsonObject = request.jsonObject;
  turn.showsPictures &&= !hasPictures || request.hasPictures;
  state.lastText = step.text;
  // The reader has seen its pictures. Sent back to the model they would be text, and far too much of it.
  step.text = withoutLargeMedia(step.text);
  // An empty answer is no message: gateways refuse it in the next request.
  if (step.text || step.calls) state.transcript.push(step);
  return step;
}

function renewTools({ tools, scope, instructions, state }: Turn): Promise<void> {
  // All that the program tells the agent, without its notes on the conversation.
  const readInstructions = () => {
    const told = state.transcript.filter(({ role, kind }) => role === 'system' && !kind);
    return [instructions, ...told.map(({ text }) => text)].join('\n');
  };
  return scope.wait(tools.renew(readInstructions));
}

function endOf({ text, calls }: RunEntry, end: ModelEnd): AnswerEnd {
  if (calls) return 'unfinished';
  return end === 'whole' && text.trim() === '' ? 'empty' : end;
}

const CUT_CALL =
  'This call was cut off: it is longer than the greatest answer of the model, and would be cut again. Write less at a time, in several calls.';

/** The end of the answer fell into its last call, if into any. One that has no arguments yet may have lost them all. */
function tellOfCut(step: RunEntry): void {
  const last = step.calls?.at(-1);
  if (!last || (last.phase.at !== 'unreadable' && Object.keys(last.args).length > 0)) return;
  last.phase = { at: 'unreadable', problem: CUT_CALL };
  step.hasCutCall = true;
}

/** Whether a JSON text is right as far as it goes, but has no end. */
function endsInTheMiddle(json: string): boolean {
  if (json.trim() === '') return false;
  try {
    // Line breaks that a model forgot to escape are another fault.
    JSON.parse(json.replace(/\p{Cc}/gu, ' '));
    return false;
  } catch (error) {
    const at = /at position (\d+)/.exec(messageOf(error))?.[1];
    return at === undefined ? /end of JSON/.test(messageOf(error)) : Number(at) >= json.length;
  }
}

/** Each further try would be paid for, and cut as well. */
function wasCutAgain({ transcript }: RunState): boolean {
  const [last, before] = transcript.filter(({ role }) => role === 'assistant').reverse();
  return Boolean(last?.hasCutCall && before?.hasCutCall);
}

/** Gateways repeat and omit call ids, and readers merge by them: every call gets one of our own. */
function readCall(turn: Turn, part: { name: string; args: string }): Call {
  const call: Call = {
    id: `call_${randomUUID().replaceAll('-', '').slice(0, 24)}`,
    name: turn.tools.idOf(part.name) ?? part.name,
    args: {},
    phase: { at: 'open' },
  };
  const unreadable = (problem: string) => {
    call.phase = { at: 'unreadable', problem };
  };
  try {
    // For a tool that takes none some services send nothing, or null.
    const args = (part.args.trim() === '' ? {} : JSON.parse(part.args)) ?? {};
    if (typeof args === 'object' && !Array.isArray(args)) call.args = args;
    else unreadable('The arguments must be a JSON object.');
  } catch (error) {
    unreadable(`The arguments are not valid JSON, perhaps because they were cut off: ${messageOf(error)}`);
  }
  return call;
}

/** After a finished step: whether there is another one, and with which feedback. */
async function goesOn(turn: Turn, step: RunEntry): Promise<boolean> {
  const { state, maxSteps } = turn;
  const called = Boolean(step.calls?.length);
  if (called) state.fedBack = {};
  const atLimit = state.iteration >= maxSteps;
  const verdict = await askCallback(turn, called, atLimit);
  if (atLimit) return false;
  if (verdict?.continue === false) {
    if (verdict.feedback) await closingStep(turn, verdict.feedback);
    return false;
  }
  if (verdict?.continue) return feedBack(state, verdict.feedback || (called ? '' : 'Continue.'));
  if (called) return true;
  const reasons = await failedScorers(turn);
  return reasons.length > 0 && feedBack(state, reasons.join('\n'));
}

async function askCallback(turn: Turn, called: boolean, atLimit: boolean) {
  const { onIteration } = turn.callbacks;
  if (!onIteration) return undefined;
  const { state, maxSteps } = turn;
  const report = {
    iteration: state.iteration,
    idleSteps: state.idleSteps ?? 0,
    maxIterations: maxSteps,
    text: state.reply,
    end: state.end,
    isFinal: !called || atLimit,
  };
  return withoutSay(turn, 'The iteration callback', () => onIteration(report));
}

async function failedScorers(turn: Turn): Promise<string[]> {
  const { scorers = [], customContext = {} } = turn.callbacks;
  const reasons: string[] = [];
  for (const scorer of scorers) {
    const subject = { requestContext: turn.scope.requestContext, customContext, output: turn.state.reply };
    const verdict = await withoutSay(turn, `The scorer ${scorer.id}`, () => scorer.score(subject));
    if (verdict && verdict.score !== 1) reasons.push(verdict.reason);
  }
  return reasons;
}

/** A callback that raises has no say; an abort during it ends the run all the same. */
async function withoutSay<T>(turn: Turn, name: string, callback: () => Promise<T>): Promise<T | undefined> {
  try {
    return await callHook(turn, callback);
  } catch (error) {
    turn.scope.signal.throwIfAborted();
    console.error(`[agents] ${name} failed:`, error);
    return undefined;
  }
}

/** Answers false when the feedback has proved fruitless. */
function feedBack(state: RunState, feedback: string): boolean {
  if (!feedback) return true;
  const times = state.fedBack[feedback] ?? 0;
  if (times >= MOST_REPEATS) return false;
  state.fedBack[feedback] = times + 1;
  state.transcript.push({ role: 'user', text: feedback, kind: 'feedback' });
  return true;
}

/** Lets the model close its reply. The reply stands without it, so a failure here fails nothing. */
async function closingStep(turn: Turn, feedback: string): Promise<void> {
  const { state, scope, config } = turn;
  state.transcript.push({ role: 'user', text: feedback, kind: 'feedback' });
  try {
    config.memory.remember(state.thread, await modelStep(turn, { closing: true }));
  } catch (error) {
    scope.signal.throwIfAborted();
    console.warn('[agents] The closing step failed:', error);
  }
}

/** One span for each stretch of text or reasoning. */
class ChunkSpans {
  readonly #turn: Turn;
  #type = '';
  #text = '';
  #span: Span | undefined;

  constructor(turn: Turn) {
    this.#turn = turn;
  }

  see(part: ModelPart): void {
    const { recorder } = this.#turn.scope;
    if (!recorder) return;
    if (part.type !== this.#type) {
      this.end();
      this.#type = part.type;
      if (part.type === 'text' || part.type === 'reasoning') {
        this.#span = recorder.start('model_chunk', this.#turn.state.thread, { type: part.type });
      }
    }
    if ('text' in part) this.#text += part.text;
  }

  end(): void {
    this.#span?.end({ output: this.#text });
    this.#span = undefined;
    this.#text = '';
  }
}
