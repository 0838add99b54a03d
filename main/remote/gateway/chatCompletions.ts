import {
  type AnswerEnd,
  isBrokenOff,
  readModelEnd,
  withoutQuotedMedia,
  withoutThoughts,
} from '../../../platform/agents';
import { NonsenseAnswer } from '../parseAnswer';
import type { GatewayCall, GatewayRequests } from './GatewayRequests';
import { readOrderAnswer } from './placeOrder';
import { BrokenAnswer, readChatStream } from './readChatStream';

const PATH = '/v1/chat/completions';

/** Hears of each new piece of a streamed answer, with the text so far. */
export type OnDelta = (piece: string, text: string) => void;

export interface ChatRequest {
  model: string;
  messages: { role: string; content: unknown }[];
}

interface ChatCall extends Pick<GatewayCall, 'label' | 'fallback' | 'onRefusal' | 'signal' | 'isOrder'> {
  /** The error for an answer without text. */
  noContent: string;
  /** Streams the answer where it is given. */
  onDelta?: OnDelta;
}

/** The model's reply, trimmed. */
export async function askModel(
  gateway: GatewayRequests,
  chat: ChatRequest,
  { noContent, onDelta, ...call }: ChatCall,
): Promise<string> {
  if (onDelta) return streamChatCompletion(gateway, chat, call.label, call.signal, onDelta);
  const response = await gateway.post(PATH, chat, call);
  const answer = await (call.isOrder ? readOrderAnswer(response) : response.json());
  return extractChatCompletionContent(answer as ChatAnswer, noContent);
}

type ChatAnswer = { choices?: { message?: { content?: unknown }; finish_reason?: unknown }[] } | null;

/** The model has not written all that it wanted to: what came would pass for a whole text. */
class CutAnswer extends Error {
  override readonly name = 'CutAnswer';
}

/** The service has held back the answer, or a part of it. */
class FilteredAnswer extends Error {
  override readonly name = 'FilteredAnswer';
}

function checkEnd(end: AnswerEnd): void {
  if (end === 'cut') throw new CutAnswer('The answer reached the greatest length of the model');
  if (end === 'filtered') throw new FilteredAnswer('The model service has filtered the answer');
}

function extractChatCompletionContent(answer: ChatAnswer, noContent: string): string {
  const choice = answer?.choices?.[0];
  const finishReason = String(choice?.finish_reason ?? '');
  if (isBrokenOff(finishReason)) {
    throw new BrokenAnswer(`The model was broken off (${withoutQuotedMedia(finishReason)})`);
  }
  checkEnd(readModelEnd(finishReason));
  const content = choice?.message?.content;
  const text = typeof content === 'string' ? withoutThoughts(content).trim() : '';
  if (!text) throw new NonsenseAnswer(noContent);
  return text;
}

/** Nothing is tried again once the answer has begun. */
export async function streamChatCompletion(
  gateway: GatewayRequests,
  chat: ChatRequest,
  label: string,
  signal: AbortSignal | undefined,
  onDelta: OnDelta,
): Promise<string> {
  const fallback = 'Streaming chat API call failed';
  const call = { label, fallback, signal, headersWithin: 5 * 60_000 };
  const response = await gateway.post(PATH, { ...chat, stream: true }, call);
  const answer = await readChatStream(response, onDelta);
  checkEnd(answer.end);
  const text = answer.text.trim();
  if (!text) throw new Error('Streaming chat API returned no content');
  return text;
}

export function textPart(text: string): object {
  return { type: 'text', text };
}

export function imagePart(url: string): object {
  return { type: 'image_url', image_url: { url } };
}

/** Reads the JSON that a vision model was asked for, perhaps in a code fence. */
export function readImageAnalysis(answer: string): { analysis: string; prompt: string } {
  const json = answer.replace(/```(?:json)?/g, '').trim();
  let fields: { analysis?: unknown; prompt?: unknown };
  try {
    fields = JSON.parse(json);
  } catch {
    throw new NonsenseAnswer(
      `Failed to parse vision API response as JSON: ${withoutQuotedMedia(json).slice(0, 200)}`,
    );
  }
  const [analysis, prompt] = [fields?.analysis, fields?.prompt].map((text) =>
    typeof text === 'string' ? text.trim() : '',
  );
  if (!analysis || !prompt) {
    throw new NonsenseAnswer('Vision API response missing required fields (analysis/prompt)');
  }
  return { analysis, prompt };
}
