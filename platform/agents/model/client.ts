import { setTimeout as pause } from 'node:timers/promises';
import { maskSecrets } from '../spans/redact';
import type { GatewayWait, ModelEndpoint } from '../types';
import { findMessage, GatewayError, gatewayError, NetworkError, networkError } from './errors';
import { readEvents } from './sse';
import { type AssembledCall, type CallFragment, ToolCallAssembler } from './ToolCallAssembler';
import { toWireModel, type WireMessage, type WireTool } from './wire';

export interface ModelRequest {
  endpoint: ModelEndpoint;
  messages: WireMessage[];
  tools?: WireTool[];
  /** Asks for a JSON object. Set to false when the gateway has refused that, so that the next step need not ask again. */
  jsonObject?: boolean;
  signal: AbortSignal;
  /** How long passing faults are sat out, counted from the first one. Five minutes by default. */
  patienceMs?: number;
  /** Told of every sign of life. */
  onData?(): void;
}

export type ModelPart =
  | { type: 'text'; text: string }
  | { type: 'reasoning'; text: string }
  | ({ type: 'call' } & AssembledCall)
  | { type: 'finish'; reason: string }
  /** The step begins anew after a pause: what it has thought so far does not count. */
  | ({ type: 'wait' } & GatewayWait)
  /** The gateway answers again after a wait. */
  | { type: 'back' };

const PATIENCE_MS = 5 * 60_000;
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 30_000;

/** One model step. Passing faults are sat out as long as neither text nor a call has come out of the step. */
export async function* streamModelStep(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { endpoint, signal, patienceMs = PATIENCE_MS } = request;
  if (!endpoint.url) throw new Error('No model gateway is set up: its address is missing in the settings.');
  let firstFault: number | undefined;
  let nextPause = FIRST_PAUSE_MS;
  for (;;) {
    let answered = false;
    try {
      let back = firstFault === undefined;
      for await (const part of tryModelStep(request)) {
        if (!back) yield { type: 'back' };
        back = true;
        answered ||= part.type !== 'reasoning';
        yield part;
      }
      return;
    } catch (error) {
      if (answered || signal.aborted) throw error;
      if (request.jsonObject && error instanceof GatewayError && error.status === 400) {
        // Many models know no JSON mode. When something else was wrong, the plain request fails the same way.
        request.jsonObject = false;
        continue;
      }
      firstFault ??= performance.now();
      const waitedMs = Math.round(performance.now() - firstFault);
      if (!isPassing(error) || waitedMs + nextPause > patienceMs) throw error;
      const pauseMs = Math.min(error.retryAfterMs ?? nextPause, LONGEST_PAUSE_MS);
      nextPause = Math.min(nextPause * 2, LONGEST_PAUSE_MS);
      yield { type: 'wait', message: error.message, pauseMs, waitedMs };
      await pause(pauseMs, undefined, { signal });
    }
  }
}

type PassingFault = (GatewayError | NetworkError) & { retryAfterMs?: number };

function isPassing(error: unknown): error is PassingFault {
  if (error instanceof GatewayError) return [408, 429].includes(error.status) || error.status >= 500;
  return error instanceof NetworkError && error.passing;
}

async function* tryModelStep(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { endpoint, signal, onData = () => {} } = request;
  const response = await send(request);
  onData();
  if (!response.ok) {
    const retryAfterMs = readRetryAfter(response.headers.get('retry-after'));
    throw Object.assign(await gatewayError(response, endpoint.apiKey), { retryAfterMs });
  }
  const calls = new ToolCallAssembler();
  let finishReason: string | undefined;
  let begun = false;
  try {
    for await (const data of readAnswer(response, onData)) {
      if (data.trim() === '[DONE]') {
        // An end without anything before it is no answer.
        if (begun) finishReason ??= 'stop';
        break;
      }
      const choice = readChoice(data, endpoint.apiKey);
      if (!choice) continue;
      begun = true;
      const delta = choice.delta ?? choice.message ?? {};
      const reasoning = firstText(delta.reasoning_content, delta.reasoning, delta.thinking);
      if (reasoning) yield { type: 'reasoning', text: reasoning };
      const text = contentText(delta.content);
      if (text) yield { type: 'text', text };
      for (const fragment of delta.tool_calls ?? []) {
        for (const call of calls.add(fragment)) yield { type: 'call', ...call };
      }
      finishReason = choice.finish_reason ?? finishReason;
    }
  } catch (error) {
    if (signal.aborted || error instanceof GatewayError) throw error;
    throw networkError(error, endpoint.apiKey);
  }
  if (!begun && !isEventStream(response)) {
    // A sign-in page, say, or another service under this address: it will say the same again.
    const type = response.headers.get('content-type') ?? 'without a type';
    throw new GatewayError(0, `Model gateway sent an unreadable answer: no chat completion (${type}).`);
  }
  if (finishReason === undefined) {
    throw new NetworkError('the answer ended early.', { passing: true });
  }
  for (const call of calls.finish()) yield { type: 'call', ...call };
  yield {
    type: 'finish',
    reason: finishReason.replace('function_call', 'tool_calls').replaceAll('_', '-'),
  };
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
    throw signal.aborted ? error : networkError(error, endpoint.apiKey);
  }
}

let patient: unknown;

/** `fetch` gives up after five silent minutes; how long a model may think is for the run's idle limit to say. */
function patientDispatcher(): unknown {
  if (!patient) {
    void globalThis.Response; // loads fetch, and with it the dispatcher
    const common = (globalThis as Record<symbol, unknown>)[Symbol.for('undici.globalDispatcher.1')];
    const Dispatcher = common?.constructor as (new (options: object) => unknown) | undefined;
    // Another kind, such as a proxy's, has settings of its own that must hold here too.
    if (Dispatcher?.name !== 'Agent') return common;
    patient = new Dispatcher({ headersTimeout: 0, bodyTimeout: 0 });
  }
  return patient;
}

interface Choice {
  delta?: Delta;
  message?: Delta;
  finish_reason?: string | null;
}

interface Delta {
  content?: unknown;
  reasoning_content?: unknown;
  reasoning?: unknown;
  thinking?: unknown;
  tool_calls?: CallFragment[] | null;
}

function isEventStream(response: Response): boolean {
  return response.headers.get('content-type')?.includes('event-stream') ?? false;
}

/** Some gateways answer in one piece although a stream was asked for. */
async function* readAnswer(response: Response, onData: () => void): AsyncGenerator<string> {
  if (response.headers.get('content-type')?.includes('application/json')) {
    yield await response.text();
    yield '[DONE]';
  } else if (response.body) {
    yield* readEvents(response.body, onData);
  }
}

function readChoice(data: string, apiKey: string): Choice | undefined {
  if (data.trim() === '') return undefined;
  let chunk: { choices?: Choice[]; error?: unknown };
  try {
    chunk = JSON.parse(data);
  } catch {
    throw new GatewayError(
      0,
      `Model gateway sent an unreadable answer: ${maskSecrets(data.slice(0, 200), [apiKey])}`,
    );
  }
  // Some gateways answer 200 and tell the refusal in a record of their own.
  if (chunk.error || (!chunk.choices && findMessage(chunk))) {
    const { code } = (chunk.error ?? chunk) as { code?: unknown };
    const message = findMessage(chunk) ?? 'unknown error';
    const status = Number(code) || 0;
    throw new GatewayError(
      status,
      maskSecrets(`Model gateway reported an error${status ? ` (${status})` : ''}: ${message}`, [apiKey]),
    );
  }
  return chunk.choices?.[0];
}

function firstText(...values: unknown[]): string | undefined {
  return values.find((value): value is string => typeof value === 'string' && value !== '');
}

function contentText(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  return content.map((part) => (typeof part?.text === 'string' ? part.text : '')).join('');
}

function readRetryAfter(value: string | null): number | undefined {
  if (!value) return undefined;
  const seconds = Number(value);
  const ms = Number.isNaN(seconds) ? Date.parse(value) - Date.now() : seconds * 1000;
  return Number.isNaN(ms) ? undefined : Math.max(0, ms);
}
