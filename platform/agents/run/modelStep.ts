import { randomUUID } from 'node:crypto';
import { messageOf } from '../../errors';
import type { ModelEnd } from '../model/answerEnd';
import type { ModelPart } from '../model/client';
import { type Span, startSpan } from '../spans/spans';
import type { Call, RunEntry } from '../state';
import { toolInputSchema } from '../tool';
import type { GatewayWait } from '../types/models';
import type { AnswerEnd } from '../types/runs';
import { withoutLargeMedia } from '../withoutMedia';
import { askModel, writeMessages } from './askModel';
import { readArgs } from './readArgs';
import type { Turn } from './turn';

/** What the model says and calls next. A closing step can only say something. */
export async function modelStep(turn: Turn, options: { closing?: boolean } = {}): Promise<RunEntry> {
  const { state, scope, endpoint } = turn;
  const step: RunEntry = { role: 'assistant', text: '' };
  if (!options.closing) {
    state.iteration += 1;
    state.idleSteps = (state.idleSteps ?? 0) + 1;
  }
  turn.emit('step-start', { iteration: state.iteration });
  const span = startSpan(scope.recorder, 'model_step', state.thread, () => ({
    model: endpoint.id,
    messages: writeMessages(turn).plain,
  }));
  try {
    state.end = await fillStep(turn, step, options);
  } catch (error) {
    span.end({ output: step, error });
    // Its calls have not begun, and are nothing to know of.
    const said: RunEntry = { ...step, calls: undefined, isBrokenOff: true };
    if (step.text) turn.config.memory.remember(state.thread, said);
    throw error;
  }
  span.end({ output: step });
  state.lastText = step.text;
  // The reader has seen its pictures. Sent back to the model they would be text, and far too much of it.
  step.text = withoutLargeMedia(step.text);
  // An empty answer is no message: gateways refuse it in the next request.
  if (step.text || step.calls) state.transcript.push(step);
  return step;
}

/** Reads an answer of the model into a step. Of a quiet one nobody hears but how the gateway fares. */
export async function fillStep(
  turn: Turn,
  step: RunEntry,
  { closing = false, isQuiet = false }: { closing?: boolean; isQuiet?: boolean } = {},
): Promise<AnswerEnd> {
  const { state } = turn;
  const tell: Turn['emit'] = (type, payload) => {
    if (!isQuiet) turn.emit(type, payload);
  };
  const chunks = new ChunkSpans(turn);
  let isLastCallCut = false;
  let end: ModelEnd = 'whole';
  /** Letters of its calls. */
  let called = 0;
  try {
    for await (const part of askModel(turn, closing ? [] : turn.tools.wire)) {
      chunks.see(part);
      if (part.type === 'wait') {
        const { type: _, ...wait } = part;
        step.reasoning = undefined;
        turn.emit('gateway-wait', wait satisfies GatewayWait);
      } else if (part.type === 'back') {
        turn.emit('gateway-back', {});
      } else if (part.type === 'text') {
        step.text += part.text;
        if (!isQuiet) state.reply += part.text;
        tell('text-delta', { text: part.text });
      } else if (part.type === 'text-taken-back') {
        if (!isQuiet) state.reply = state.reply.slice(0, state.reply.length - step.text.length);
        tell('text-taken-back', { text: step.text });
        step.text = '';
      } else if (part.type === 'reasoning') {
        step.reasoning = (step.reasoning ?? '') + part.text;
        step.reasoningField = part.field ?? '';
        tell('reasoning-delta', { text: part.text });
      } else if (part.type === 'finish') {
        end = part.end;
      } else if (!closing) {
        called += part.args.length;
        isLastCallCut = endsInTheMiddle(part.args);
        const call = readCall(turn, part);
        step.calls = [...(step.calls ?? []), call];
        tell('tool-call', { toolCallId: call.id, toolName: call.name, args: call.args });
      }
    }
  } finally {
    chunks.end();
  }
  // Some services say that all is there.
  if (end === 'cut' || isLastCallCut) tellOfCut(step, step.text.length + called);
  return endOf(step, end);
}

function endOf({ text, calls }: RunEntry, end: ModelEnd): AnswerEnd {
  if (calls) return 'unfinished';
  return end === 'whole' && text.trim() === '' ? 'empty' : end;
}

/** The end of the answer fell into its last call, if into any. One that has no arguments yet may have lost them all. */
function tellOfCut(step: RunEntry, room: number): void {
  const last = step.calls?.at(-1);
  if (!last || (last.phase.at !== 'unreadable' && Object.keys(last.args).length > 0)) return;
  const had = room > 0 ? ` This one had room for ${room} characters.` : '';
  const problem = `This call was cut off at the greatest length of an answer.${had} Write less at a time, and make one call in each answer.`;
  last.phase = { at: 'unreadable', problem };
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

/** Gateways repeat and omit call ids, and readers merge by them: every call gets one of our own. */
function readCall(turn: Turn, part: { name: string; args: string }): Call {
  const name = turn.tools.idOf(part.name) ?? part.name;
  const id = `call_${randomUUID().replaceAll('-', '').slice(0, 24)}`;
  const tool = turn.tools.get(name);
  try {
    return { id, name, args: readArgs(part.args, tool && toolInputSchema(tool)), phase: { at: 'open' } };
  } catch (error) {
    // Services refuse a call whose arguments are no JSON.
    return { id, name, args: {}, phase: { at: 'unreadable', problem: messageOf(error) } };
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
