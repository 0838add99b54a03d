import { type ChatReply, type ChatRequest, messageText } from '../gateway';
import type { ChatScript } from '../gateway/ChatScript';
import { layOutInParts } from './layOutInParts';
import { Talk, use } from './Talk';

interface Parts {
  /** The most that a model writes in one answer. */
  letters: number;
  /** How many shots it lays out at a time. */
  shots: number;
  /** May hold an answer back that writes something. */
  beforeWriting?(tool: string): Promise<void> | undefined;
}

/** Has the models of a script write plan and canvas as those do that know how little fits into an answer. */
export function writeInParts(chat: ChatScript, { letters, shots, beforeWriting }: Parts): void {
  const { fallback } = chat;
  const respond = (request: ChatRequest) => (typeof fallback === 'function' ? fallback(request) : fallback);
  chat.fallback = async (request) => {
    const talk = new Talk(request);
    const isBuilder = talk.offers('write_canvas_json') && !talk.offers('agent-researcher');
    const reply = isBuilder
      ? layOutInParts(talk, shots)
      : cutText(talk, await respond(withoutParts(request)), letters);
    const tool = reply.toolCalls?.[0]?.name ?? '';
    if (/^(commit|write)_/.test(tool)) await beforeWriting?.(tool);
    return reply;
  };
}

/** How much of a text the program says that it has. */
const KEPT = /(?:已收下，共|已提交的) (\d+) 个字符/;

/** The conversation of one who writes all at once. */
function withoutParts(request: ChatRequest): ChatRequest {
  const isPart = ({ content }: ChatRequest['messages'][number]) => KEPT.test(messageText(content));
  const parts = new Set(request.messages.flatMap((message) => (isPart(message) ? message.tool_call_id : [])));
  const isKept = ({ tool_call_id: id, tool_calls: calls = [] }: ChatRequest['messages'][number]) => {
    const ids = id ? [id] : (calls as { id: string }[]).map((call) => call.id);
    return ids.length === 0 || !ids.every((one) => parts.has(one));
  };
  return { ...request, messages: request.messages.filter(isKept) };
}

/** Of a text that is to be committed the lines that follow those which the program has. */
function cutText(talk: Talk, reply: ChatReply, letters: number): ChatReply {
  const [call] = reply.toolCalls ?? [];
  if (call?.name !== 'commit_plan_artifact' || typeof call.arguments === 'string') return reply;
  const { content, ...given } = call.arguments as { content: string };
  const told = talk.last('commit_plan_artifact')?.text ?? talk.wish;
  const from = Number(KEPT.exec(told)?.[1] ?? 0);
  const rest = content.slice(from);
  const end = rest.length > letters ? rest.lastIndexOf('\n', letters) + 1 : rest.length;
  return use(call.name, {
    ...given,
    content: rest.slice(0, end),
    ...(from > 0 && { append: true }),
    ...(end < rest.length && { more: true }),
  });
}
