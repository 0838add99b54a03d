import type { Answer } from '../kit/Double';
import type { ChatReply, ChatRequest } from './ChatScript';

/** What real models take and give, in tokens. */
export interface ModelLimits {
  context: number;
  answer: number;
}

/** Counted in a way of its own, as each service does. */
const countTokens = (value: unknown) => Math.ceil((JSON.stringify(value) ?? '').length / 2.5);

/** How a service answers a request that is longer than its model takes. */
export function refuseTooLong(
  { messages, tools }: ChatRequest,
  { context }: ModelLimits,
): Answer | undefined {
  const found = countTokens([messages, tools]);
  if (found <= context) return undefined;
  const message = `This model's maximum context length is ${context} tokens. However, your messages resulted in ${found} tokens. Please reduce the length of the messages.`;
  return { status: 400, json: { error: { message, type: 'invalid_request_error' } } };
}

/** An answer breaks off at the model's greatest length, wherever that falls. */
export function cutAnswer(reply: ChatReply, { answer }: ModelLimits): ChatReply {
  let left = answer;
  const cut = (text: string) => {
    const room = Math.max(0, Math.floor(left * 2.5));
    left -= countTokens(text);
    return text.slice(0, room);
  };
  const text = cut(reply.json === undefined ? (reply.text ?? '') : JSON.stringify(reply.json));
  const toolCalls = reply.toolCalls?.flatMap((call) => {
    if (left <= 0) return [];
    const { arguments: args } = call;
    return { ...call, arguments: cut(typeof args === 'string' ? args : JSON.stringify(args)) };
  });
  return left >= 0 ? reply : { ...reply, json: undefined, text, toolCalls, finishReason: 'length' };
}
