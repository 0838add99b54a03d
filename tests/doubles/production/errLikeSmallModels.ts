import { type ChatReply, type ChatRequest, messageText } from '../gateway';
import type { ChatScript } from '../gateway/ChatScript';

type Call = NonNullable<ChatReply['toolCalls']>[number];

/** What small models do to a call. The first two can be read as they are; of the others the model must hear. */
const ERRORS: ((call: Call) => ChatReply)[] = [
  // Its arguments as a text.
  ({ name, arguments: args }) => ({ toolCalls: [{ name, arguments: JSON.stringify(JSON.stringify(args)) }] }),
  // A list among them as a text.
  ({ name, arguments: args }) => {
    const fields = Object.entries(args).map(([key, value]) => [
      key,
      Array.isArray(value) ? JSON.stringify(value) : value,
    ]);
    return { toolCalls: [{ name, arguments: Object.fromEntries(fields) }] };
  },
  // The call as a text.
  ({ name, arguments: args }) => ({
    text: `我来处理。\n\n\`\`\`json\n${JSON.stringify({ name, arguments: args }, null, 2)}\n\`\`\``,
  }),
  // Half of its name.
  ({ name, arguments: args }) => ({
    toolCalls: [{ name: name.replace(/^(agent-|workspace_)/, '').replaceAll('_', '-'), arguments: args }],
  }),
  // A comma too much.
  ({ name, arguments: args }) => ({
    toolCalls: [{ name, arguments: JSON.stringify(args).replace(/\}$/, ',}') }],
  }),
];

const IS_ASKED = /only written there/;
const IS_TOLD = /There is no tool named|not valid JSON/;

/** Has the models of a script err in each second call, and mend what they hear of. Answers how often they did. */
export function errLikeSmallModels(chat: ChatScript): () => number {
  const { fallback } = chat;
  const respond = (request: ChatRequest) => (typeof fallback === 'function' ? fallback(request) : fallback);
  let calls = 0;
  let errors = 0;
  chat.fallback = async (request) => {
    const last = messageText(request.messages.at(-1)?.content);
    if (IS_ASKED.test(last)) return respond({ ...request, messages: request.messages.slice(0, -2) });
    const reply = await respond({ ...request, messages: withoutErrors(request.messages) });
    const [call, ...others] = reply.toolCalls ?? [];
    if (!call || others.length > 0 || IS_TOLD.test(last) || calls++ % 2 === 1) return reply;
    return ERRORS[errors++ % ERRORS.length]!(call);
  };
  return () => errors;
}

/** The conversation as one who has never erred would read it. */
function withoutErrors(messages: ChatRequest['messages']): ChatRequest['messages'] {
  const wrong = new Set(
    messages.flatMap(({ tool_call_id: id, content }) =>
      IS_TOLD.test(messageText(content)) ? (id ?? []) : [],
    ),
  );
  return messages.filter(({ tool_call_id: id, tool_calls: calls }) => {
    const ids = id ? [id] : ((calls ?? []) as { id: string }[]).map((call) => call.id);
    return ids.length === 0 || !ids.every((one) => wrong.has(one));
  });
}
