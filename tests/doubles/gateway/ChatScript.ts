/*
 * Answers chat completion requests from replies queued beforehand, as one JSON body or as
 * server-sent events. A request passes the optional token limits first, then takes the first
 * queued reply that fits and is not used up, or else the fallback. That reply is shortened to the
 * limits where there are some, and `parts` turns it into the text, tool calls and finish reason
 * from which both forms are built. Queue order matters: an earlier reply that fits goes before a
 * later one, however exact the later match is.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Answer } from '../kit/Double';
import { cutAnswer, type ModelLimits, refuseTooLong } from './modelLimits';

export interface ChatRequest {
  model: string;
  messages: { role: string; content: unknown; tool_calls?: unknown[]; tool_call_id?: string }[];
  stream?: boolean;
  tools?: { function: { name: string } }[];
}

/** Which request a reply is for. Texts fit when they occur. */
export interface ChatMatch {
  /**
   * Must equal the model of the request, whereas the texts below need only occur.
   */
  model?: string;
  system?: string | RegExp;
  /** The text of the last message, whoever sent it. */
  last?: string | RegExp;
  /** A tool that the request offers: tells the agents apart. */
  tool?: string;
}

export interface ChatReply {
  text?: string;
  /** Sent as the text of the reply. */
  json?: unknown;
  /**
   * Arguments given as a string go out untouched, so even broken JSON can be sent; an object is
   * serialized.
   */
  toolCalls?: { name: string; arguments: object | string; id?: string }[];
  refusal?: string;
  finishReason?: string;
  /** How often this reply is given (default 1; Infinity: for good). */
  times?: number;
  stream?: {
    /** Letters in one event (default 8). */
    letters?: number;
    /** Cuts the bytes anew, also inside a letter. */
    bytes?: number;
    /** Milliseconds between two writes. */
    pause?: number;
    /** Breaks the connection after so many events. */
    breakAfter?: number;
    withoutDone?: boolean;
  };
}

type Respond = ChatReply | ((request: ChatRequest) => ChatReply | Promise<ChatReply>);

/** What the gateway's chat models say: the first fitting reply that is left, else a default. */
export class ChatScript {
  fallback: Respond = { text: '好的。' };
  /** None unless a test gives some. */
  limits: ModelLimits | undefined;
  private readonly replies: { match: ChatMatch; respond: Respond; left: number }[] = [];

  /** Several replies are given one after the other. */
  reply(match: ChatMatch, ...replies: Respond[]): void {
    for (const respond of replies) {
      // A function has no `times` to read before it runs, so it is good for one request.
      this.replies.push({ match, respond, left: typeof respond === 'function' ? 1 : (respond.times ?? 1) });
    }
  }

  /** For good, computed from each request. */
  replyAlways(match: ChatMatch, respond: Respond): void {
    // Infinity minus one is still Infinity, so this entry is never used up and hides later ones
    // that fit the same requests.
    this.replies.push({ match, respond, left: Number.POSITIVE_INFINITY });
  }

  async answer(request: ChatRequest): Promise<Answer> {
    // Comes before the search, so a refused request uses up no reply.
    const refusal = this.limits && refuseTooLong(request, this.limits);
    if (refusal) return refusal;
    const found = this.replies.find(({ match, left }) => left > 0 && fits(match, request));
    // Counted before the await below: a second request that arrives while a function is still
    // computing must not get the same single reply.
    if (found) found.left--;
    const respond = found?.respond ?? this.fallback;
    const given = typeof respond === 'function' ? await respond(request) : respond;
    const reply = this.limits ? cutAnswer(given, this.limits) : given;
    return request.stream ? streamed(request, reply) : { json: whole(request, reply) };
  }
}

/** The text of a message, whether it is plain or in parts. */
export function messageText(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  // Parts without a text leave an empty string, so 'a', a picture and 'b' are joined with two line
  // breaks between the letters.
  return content.map((part) => (typeof part?.text === 'string' ? part.text : '')).join('\n');
}

function fits(match: ChatMatch, request: ChatRequest): boolean {
  const occurs = (expected: string | RegExp | undefined, text: string) =>
    expected === undefined || (typeof expected === 'string' ? text.includes(expected) : expected.test(text));
  // Both roles count as instructions; their texts are joined, so an expected text may occur in any
  // of them.
  const system = request.messages.filter(({ role }) => role === 'system' || role === 'developer');
  return (
    (match.model === undefined || match.model === request.model) &&
    (match.tool === undefined || Boolean(request.tools?.some((tool) => tool.function.name === match.tool))) &&
    occurs(match.system, system.map(({ content }) => messageText(content)).join('\n')) &&
    occurs(match.last, messageText(request.messages.at(-1)?.content))
  );
}

function parts(reply: ChatReply) {
  // `json` wins over `text` when a reply has both.
  const text = reply.json === undefined ? (reply.text ?? '') : JSON.stringify(reply.json);
  const toolCalls = (reply.toolCalls ?? []).map((call, index) => ({
    index,
    id: call.id ?? `call_${randomUUID().slice(0, 8)}`,
    type: 'function',
    function: {
      name: call.name,
      arguments: typeof call.arguments === 'string' ? call.arguments : JSON.stringify(call.arguments),
    },
  }));
  return {
    text,
    toolCalls,
    finishReason: reply.finishReason ?? (toolCalls.length > 0 ? 'tool_calls' : 'stop'),
  };
}

/**
 * Fixed numbers, not counted from the reply, even when limits have cut it.
 */
const usage = { prompt_tokens: 10, completion_tokens: 5, total_tokens: 15 };

function whole(request: ChatRequest, reply: ChatReply): unknown {
  const { text, toolCalls, finishReason } = parts(reply);
  const message = {
    role: 'assistant',
    content: toolCalls.length > 0 && !text ? null : text,
    ...(reply.refusal && { refusal: reply.refusal }),
    ...(toolCalls.length > 0 && { tool_calls: toolCalls.map(({ index: _, ...call }) => call) }),
  };
  const choices = [{ index: 0, message, finish_reason: finishReason }];
  return { ...envelope(request, 'chat.completion'), choices, usage };
}

/**
 * A stream calls this once, so all its chunks share one id and one time.
 */
function envelope(request: ChatRequest, object: string) {
  return { id: `chat-${randomUUID()}`, object, created: Math.floor(Date.now() / 1000), model: request.model };
}

function streamed(request: ChatRequest, reply: ChatReply): Answer {
  const { letters = 8, bytes, pause = 0, breakAfter, withoutDone } = reply.stream ?? {};
  const { text, toolCalls, finishReason } = parts(reply);
  const head = envelope(request, 'chat.completion.chunk');
  // Usage travels only with the event that has a finish reason.
  const event = (delta: object, finish: string | null = null) => {
    const choices = [{ index: 0, delta, finish_reason: finish }];
    return `data: ${JSON.stringify({ ...head, choices, ...(finish && { usage }) })}\n\n`;
  };
  // The "u" flag counts whole code points, so an emoji is not torn apart, and "s" lets the dot
  // take line breaks. Ten letters at the default of 8 give pieces of 8 and 2; an empty text gives
  // none.
  const split = (whole: string) => whole.match(new RegExp(`.{1,${letters}}`, 'gsu')) ?? [];
  const events = [
    event({ role: 'assistant', content: '' }),
    ...split(text).map((piece) => event({ content: piece })),
    ...(reply.refusal ? [event({ refusal: reply.refusal })] : []),
    ...toolCalls.flatMap(({ index, id, type, function: call }) => [
      event({ tool_calls: [{ index, id, type, function: { name: call.name, arguments: '' } }] }),
      ...split(call.arguments).map((piece) =>
        event({ tool_calls: [{ index, function: { arguments: piece } }] }),
      ),
    ]),
    event({}, finishReason),
    ...(withoutDone ? [] : ['data: [DONE]\n\n']),
  ];
  // The opening role event counts too: with `breakAfter` 2, a text of 20 letters gets as far as
  // its first 8.
  const sent = events.slice(0, breakAfter);

  async function* write() {
    // With `bytes` the borders of events no longer matter: 10 bytes at 4 give writes of 4, 4 and
    // 2. A Chinese letter takes three bytes in UTF-8, so it can fall into two writes.
    const stream = Buffer.from(sent.join(''));
    const pieces = bytes
      ? Array.from({ length: Math.ceil(stream.length / bytes) }, (_, i) =>
          stream.subarray(i * bytes, (i + 1) * bytes),
        )
      : sent;
    for (const [index, piece] of pieces.entries()) {
      if (index > 0) await sleep(pause);
      yield piece;
    }
  }
  // Measured in UTF-8 bytes rather than letters, and one short of what the kept events add up to.
  const cutAfter = breakAfter === undefined ? undefined : Buffer.byteLength(sent.join('')) - 1;
  return { headers: { 'content-type': 'text/event-stream' }, body: write(), cutAfter };
}
