import { setTimeout as pause } from 'node:timers/promises';
import { rememberSecret } from '../../secrets';
import { patientDispatcher } from '../patientDispatcher';
import type { GatewayWait, ModelEndpoint } from '../types/models';
import { type ModelEnd, readModelEnd } from './answerEnd';
import {
  findMessage,
  GatewayError,
  lineFault,
  networkError,
  recordedError,
  refusal,
  unreadable,
} from './errors';
import { mayMindPictures, noteRefusal } from './pictures';
import { readEvents } from './sse';
import { ThoughtSplitter } from './ThoughtSplitter';
import { type AssembledCall, type CallFragment, ToolCallAssembler } from './ToolCallAssembler';
import {
  REASONING_FIELDS,
  type ReasoningField,
  toWireModel,
  type WireMessage,
  type WireTool,
  withoutPictures,
} from './wire';

export interface ModelRequest {
  endpoint: ModelEndpoint;
  messages: WireMessage[];
  tools?: WireTool[];
  /** Asks for a JSON object. Set to false when the gateway has refused that, so that the next step need not ask again. */
  jsonObject?: boolean;
  /** There are pictures in the messages. Set to false when they were refused, and the model was asked without. */
  hasPictures?: boolean;
  signal: AbortSignal;
  /** How long passing faults are sat out, counted from the first one. Five minutes by default. */
  patienceMs?: number;
  clock?: StepClock;
}

/** Hears of every sign of life, and stands still while the step waits by its own choice. */
export interface StepClock {
  touch(): void;
  pause(work: () => Promise<void>): Promise<void>;
}

export type ModelPart =
  | { type: 'text'; text: string }
  /** The field is the one in which it came; without one it stood in the answer itself. */
  | { type: 'reasoning'; text: string; field?: ReasoningField }
  | ({ type: 'call' } & AssembledCall)
  | { type: 'finish'; end: ModelEnd }
  /** The step begins anew after a pause: what it has thought so far does not count. */
  | ({ type: 'wait' } & GatewayWait)
  /** Ends a wait: the gateway answers again, or is given up. */
  | { type: 'back' };

const PATIENCE_MS = 5 * 60_000;
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 30_000;

/** Reasons by which gateways say that the answer did not come to its own end. */
const BROKEN_OFF = /error|insufficient/i;

/** One model step. Passing faults are sat out as long as neither text nor a call has come out of the step. */
export async function* streamModelStep(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { endpoint, signal, clock, patienceMs = PATIENCE_MS } = request;
  if (!endpoint.url) throw new Error('No model gateway is set up: its address is missing in the settings.');
  rememberSecret(endpoint.apiKey);
  let firstFault: number | undefined;
  let nextPause = FIRST_PAUSE_MS;
  let waits = false;
  let hasRenewed = false;
  let pictureRefusal: GatewayError | undefined;
  for (;;) {
    let answered = false;
    try {
      for await (const part of tryModelStep(request)) {
        if (waits) yield { type: 'back' };
        waits = false;
        if (pictureRefusal) noteRefusal(endpoint, pictureRefusal);
        pictureRefusal = undefined;
        answered ||= part.type !== 'reasoning';
        yield part;
      }
      return;
    } catch (error) {
      if (answered || signal.aborted || !(error instanceof GatewayError)) throw error;
      if (request.hasPictures && mayMindPictures(error)) {
        request.hasPictures = false;
        request.messages = withoutPictures(request.messages);
        pictureRefusal = error;
        continue;
      }
      if (request.jsonObject && error.status === 400) {
        // Many models know no JSON mode. When something else was wrong, the plain request fails the same way.
        request.jsonObject = false;
        continue;
      }
      if (error.status === 401 && endpoint.renewKey && !hasRenewed) {
        hasRenewed = true;
        const { url, apiKey } = await endpoint.renewKey(endpoint.apiKey);
        rememberSecret(apiKey);
        if (url && (url !== endpoint.url || apiKey !== endpoint.apiKey)) {
          request.endpoint = { ...endpoint, url, apiKey };
          continue;
        }
      }
      firstFault ??= performance.now();
      const waitedMs = Math.round(performance.now() - firstFault);
      const leftMs = patienceMs - waitedMs;
      // The gateway's wish may lengthen a pause, never shorten it.
      const pauseMs = Math.max(Math.min(nextPause, leftMs), error.retryAfterMs ?? 0);
      if (!error.passing || leftMs <= 0 || pauseMs > leftMs) {
        if (waits) yield { type: 'back' };
        throw error;
      }
      nextPause = Math.min(nextPause * 2, LONGEST_PAUSE_MS);
      waits = true;
      yield { type: 'wait', message: error.message, pauseMs, waitedMs };
      const rest = () => pause(pauseMs, undefined, { signal });
      await (clock?.pause(rest) ?? rest());
    }
  }
}

async function* tryModelStep(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { signal, clock } = request;
  const onData = () => clock?.touch();
  const response = await send(request);
  onData();
  if (!response.ok) throw await refusal(response);
  const calls = new ToolCallAssembler();
  const thoughts = new ThoughtSplitter();
  let finishReason: string | undefined;
  let begun = false;
  let refused = false;
  try {
    for await (const data of readAnswer(response, onData)) {
      if (data.trim() === '[DONE]') {
        // An end without anything before it is no answer.
        if (begun) finishReason ??= 'stop';
        break;
      }
      const choice = readChoice(data);
      if (!choice) continue;
      begun = true;
      const delta = choice.delta ?? choice.message ?? {};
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
    if (finishReason && BROKEN_OFF.test(finishReason)) {
      throw lineFault(`the model was broken off (${finishReason}).`);
    }
  } catch (error) {
    if (signal.aborted || error instanceof GatewayError) throw error;
    throw networkError(error);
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

function* told({ thought, text }: ReturnType<ThoughtSplitter['add']>): Generator<ModelPart> {
  if (thought) yield { type: 'reasoning', text: thought };
  if (text) yield { type: 'text', text };
}

async function send({ endpoint, messages, tools, jsonObject, signal }: ModelRequest): Promise<Response> {
  const body = {
    model: toWireModel(endpoint.id),
    messages,
    stream: true,
    ...(tools?.length ? { tools } : {}),
    ...(jsonObject ? { response_format: { type: 'json_object' } } : {}),
  };
  const init = {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Accept: 'text/event-stream',
      Authorization: `Bearer ${endpoint.apiKey}`,
    },
    body: JSON.stringify(body),
    signal,
    dispatcher: patientDispatcher(),
  };
  try {
    // Looked up anew for every call: the application puts a wrapper around it that repairs chat bodies.
    return await globalThis.fetch(
      `${endpoint.url.replace(/\/+$/, '')}/chat/completions`,
      init as RequestInit,
    );
  } catch (error) {
    throw signal.aborted ? error : networkError(error);
  }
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

/** Some gateways answer in one piece although a stream was asked for. */
async function* readAnswer(response: Response, onData: () => void): AsyncGenerator<string> {
  if (response.headers.get('content-type')?.includes('application/json')) {
    yield await response.text();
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
