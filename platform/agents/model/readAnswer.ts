import { withoutQuotedMedia } from '../withoutMedia';
import { isBrokenOff, type ModelEnd, readModelEnd } from './answerEnd';
import { findMessage, GatewayError, lineFault, recordedError, unreadable } from './errors';
import { readEvents, readText } from './sse';
import { ThoughtSplitter } from './ThoughtSplitter';
import { type AssembledCall, type CallFragment, ToolCallAssembler } from './ToolCallAssembler';
import { REASONING_FIELDS, type ReasoningField } from './wire';

export type AnswerPart =
  | { type: 'text'; text: string }
  /** All text before it was a thought, and comes as one now. */
  | { type: 'text-taken-back' }
  /** The field is the one in which it came; without one it stood in the answer itself. */
  | { type: 'reasoning'; text: string; field?: ReasoningField }
  | ({ type: 'call' } & AssembledCall)
  | { type: 'finish'; end: ModelEnd };

/**
 * Reads a chat completion, streamed or in one piece, up to its "finish". Fails with a `GatewayError` when the service
 * reports one or the answer does not come to an end of its own, and with the reason of a connection that breaks.
 */
export async function* readAnswer(
  response: Response,
  onData: () => void = () => {},
): AsyncGenerator<AnswerPart> {
  const calls = new ToolCallAssembler();
  const thoughts = new ThoughtSplitter();
  /** What has come in pieces so far. */
  const brought = new Set<string>();
  let finishReason: string | undefined;
  let begun = false;
  let refused = false;
  for await (const data of readRecords(response, onData)) {
    if (data.trim() === '[DONE]') {
      // An end without anything before it is no answer.
      if (begun) finishReason ??= 'stop';
      break;
    }
    const choice = readChoice(data);
    if (!choice) continue;
    begun = true;
    for (const [name, value] of Object.entries(choice.delta ?? {})) if (isFilled(value)) brought.add(name);
    const delta = choice.delta ?? lackingOf(choice.message ?? {}, brought);
    const field = REASONING_FIELDS.find((name) => typeof delta[name] === 'string' && delta[name] !== '');
    if (field) yield { type: 'reasoning', text: delta[field] as string, field };
    yield* told(thoughts.add(contentText(delta.content)));
    const refusal = contentText(delta.refusal);
    if (refusal) yield { type: 'text', text: refusal };
    refused ||= refusal !== '';
    for (const fragment of delta.tool_calls ?? []) {
      for (const call of calls.add(fragment)) yield { type: 'call', ...call };
    }
    // Some services send an empty one with every piece.
    finishReason = choice.finish_reason || finishReason;
    // An answer in one piece is there as a whole, or it could not be read.
    if (choice.message && !choice.delta) finishReason ??= 'stop';
  }
  if (finishReason && isBrokenOff(finishReason)) {
    throw lineFault(`the model was broken off (${withoutQuotedMedia(finishReason)}).`);
  }
  const type = response.headers.get('content-type');
  if (!begun && type && !type.includes('event-stream')) {
    // A sign-in page, say, or another service under this address: it will say the same again.
    const text = `Model gateway sent an unreadable answer: no chat completion (${type}).`;
    throw new GatewayError(text, { passing: false });
  }
  if (finishReason === undefined) throw lineFault('the answer ended early.');
  yield* told(thoughts.end());
  for (const call of calls.finish()) yield { type: 'call', ...call };
  yield { type: 'finish', end: refused ? 'filtered' : readModelEnd(finishReason) };
}

function* told({ thought, text, takesBack }: ReturnType<ThoughtSplitter['add']>): Generator<AnswerPart> {
  if (takesBack) yield { type: 'text-taken-back' };
  if (thought) yield { type: 'reasoning', text: thought };
  if (text) yield { type: 'text', text };
}

interface Choice {
  delta?: Delta;
  message?: Delta;
  finish_reason?: string | null;
}

interface Delta extends Partial<Record<ReasoningField, unknown>> {
  content?: unknown;
  /** Why the model does not answer, in its own words. */
  refusal?: unknown;
  tool_calls?: CallFragment[] | null;
}

/** Some services end a stream with the whole answer once more: only what no piece has brought is new in it. */
function lackingOf(message: Delta, brought: ReadonlySet<string>): Delta {
  const isThought = (name: string) => REASONING_FIELDS.some((field) => field === name);
  const hasThoughts = [...brought].some(isThought);
  const isNew = (name: string) => !brought.has(name) && !(hasThoughts && isThought(name));
  return Object.fromEntries(Object.entries(message).filter(([name]) => isNew(name)));
}

const isFilled = (value: unknown) => (Array.isArray(value) ? value.length > 0 : !!value);

/** Some gateways answer in one piece although a stream was asked for. */
async function* readRecords(response: Response, onData: () => void): AsyncGenerator<string> {
  if (response.headers.get('content-type')?.includes('application/json')) {
    yield await readText(response, onData);
  } else if (response.body) {
    yield* readEvents(response.body, onData);
  }
}

function readChoice(data: string): Choice | undefined {
  if (data.trim() === '') return undefined;
  let chunk: { choices?: Choice[]; error?: unknown };
  try {
    chunk = JSON.parse(data) ?? {};
  } catch {
    throw unreadable(data);
  }
  // Some gateways answer 200 and tell the refusal in a record of their own.
  if (chunk.error || (!chunk.choices && findMessage(chunk))) throw recordedError(chunk);
  return chunk.choices?.[0];
}

function contentText(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  return content.map((part) => (typeof part?.text === 'string' ? part.text : '')).join('');
}
