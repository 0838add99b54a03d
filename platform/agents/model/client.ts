import { setTimeout as pause } from 'node:timers/promises';
import { rememberSecret } from '../../secrets';
import type { GatewayWait, ModelEndpoint } from '../types/models';
import { GatewayError, networkError, refusal } from './errors';
import { mayMindPictures, noteRefusal } from './pictures';
import { postTalk } from './postTalk';
import { type AnswerPart, readAnswer } from './readAnswer';
import { readText } from './sse';
import { toWireModel, type WireMessage, type WireTool, withoutPictures } from './wire';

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
  | AnswerPart
  /** The step begins anew after a pause: what it has thought so far does not count. */
  | ({ type: 'wait' } & GatewayWait)
  /** Ends a wait: the gateway answers again, or is given up. */
  | { type: 'back' };

const PATIENCE_MS = 5 * 60_000;
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 30_000;
/** How gateways answer for a model that they do not have. */
const NOT_SERVED = [400, 404, 422, 503];

/** One model step. Passing faults are sat out as long as neither text nor a call has come out of the step. */
export async function* streamModelStep(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { endpoint, signal, clock, patienceMs = PATIENCE_MS } = request;
  let firstFault: number | undefined;
  let nextPause = FIRST_PAUSE_MS;
  let waits = false;
  let hasRenewed = false;
  let pictureRefusal: GatewayError | undefined;
  for (;;) {
    let answered = false;
    if (await endpoint.follow?.()) request.endpoint = endpoint;
    if (!endpoint.url) throw new Error('No model gateway is set up: its address is missing in the settings.');
    rememberSecret(endpoint.apiKey);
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
      // A gateway with a single model needs no name; what others say about its lack tells the user nothing.
      if (!toWireModel(endpoint.id) && NOT_SERVED.includes(error.status ?? 0))
        throw new Error('Please configure a chat model in Settings', { cause: error });
      const hasOtherModel = await endpoint.replaceModel?.(error.words);
      if (hasOtherModel) {
        request.endpoint = { ...request.endpoint, id: endpoint.id };
        continue;
      }
      if (hasOtherModel === false) {
        if (waits) yield { type: 'back' };
        throw error;
      }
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
  if (!response.ok) throw refusal(response, await readText(response).catch(() => ''));
  try {
    yield* readAnswer(response, onData);
  } catch (error) {
    if (signal.aborted || error instanceof GatewayError) throw error;
    throw networkError(error);
  }
}

async function send({ endpoint, messages, tools, jsonObject, signal }: ModelRequest): Promise<Response> {
  const body = {
    model: toWireModel(endpoint.id),
    messages,
    stream: true,
    ...(tools?.length ? { tools } : {}),
    ...(jsonObject ? { response_format: { type: 'json_object' } } : {}),
  };
  try {
    return await postTalk(`${endpoint.url.replace(/\/+$/, '')}/chat/completions`, {
      apiKey: endpoint.apiKey,
      headers: { 'Content-Type': 'application/json', Accept: 'text/event-stream' },
      body: JSON.stringify(body),
      signal,
    });
  } catch (error) {
    throw signal.aborted || error instanceof GatewayError ? error : networkError(error);
  }
}
