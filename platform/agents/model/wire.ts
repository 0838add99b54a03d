import { createHash } from 'node:crypto';
import { toolInputSchema } from '../tool';
import type { AgentTool, Picture } from '../types/tools';
import { withoutLargeMedia } from '../withoutMedia';
import { toParameters } from './toParameters';

/** One message of a run's conversation, as the run, its snapshot and the memory keep it. Plain JSON. */
export interface Entry {
  role: 'system' | 'user' | 'assistant';
  text: string;
  reasoning?: string;
  /** The service's own name for it. Empty when it stood in the answer itself, and need not go back. */
  reasoningField?: ReasoningField | '';
  /** Tool calls of an assistant's step, each with its result once there is one. */
  calls?: EntryCall[];
}

export interface EntryCall {
  id: string;
  name: string;
  args: Record<string, unknown>;
  /** The output is what the model gets of the result. */
  phase: { at: string; output?: string };
}

/** Services call what a model has thought aloud by these names, and some refuse any other than their own. */
export const REASONING_FIELDS = ['reasoning_content', 'reasoning', 'thinking'] as const;
export type ReasoningField = (typeof REASONING_FIELDS)[number];

export interface WireMessage extends Partial<Record<ReasoningField, string>> {
  role: 'system' | 'user' | 'assistant' | 'tool';
  /** Gateways refuse null. In parts only where there are pictures: many models take nothing but text. */
  content: string | WirePart[];
  tool_calls?: { id: string; type: 'function'; function: { name: string; arguments: string } }[];
  tool_call_id?: string;
}

export type WirePart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

export interface WireTool {
  type: 'function';
  function: { name: string; description: string; parameters: unknown };
}

const NO_RESULT = 'This call was interrupted before it had a result.';
const EARLIER_PART_LEFT_OUT = '(The conversation goes on.)';
const PICTURE_LEFT_OUT = '(A picture, which you cannot be shown.)';

/** `picturesOf` tells which pictures came with the answer to a call. */
export function toWireMessages(
  entries: readonly Entry[],
  picturesOf: (call: EntryCall) => readonly Picture[] = () => [],
): WireMessage[] {
  const messages = joinNeighbours(entries).flatMap((entry) => {
    const message: WireMessage = { role: entry.role, content: entry.text };
    const { reasoning, reasoningField = 'reasoning_content' } = entry;
    if (reasoning !== undefined && reasoningField) message[reasoningField] = reasoning;
    if (!entry.calls?.length) return [message];
    message.tool_calls = entry.calls.map(({ id, name, args }) => ({
      id,
      type: 'function',
      function: { name: toWireName(name), arguments: withoutLargeMedia(JSON.stringify(args)) },
    }));
    // Gateways refuse a call without a result.
    const results = entry.calls.map(
      ({ id, phase }): WireMessage => ({
        role: 'tool',
        tool_call_id: id,
        content: phase.output ?? NO_RESULT,
      }),
    );
    return [message, ...results, ...showPictures(entry.calls, picturesOf)];
  });
  joinTextsToPictures(messages);
  // Some gateways refuse a conversation that begins with the assistant, as one does whose beginning was left out.
  const first = messages.findIndex(({ role }) => role !== 'system');
  if (messages[first]?.role !== 'assistant') return messages;
  return messages.toSpliced(first, 0, { role: 'user', content: EARLIER_PART_LEFT_OUT });
}

/** Answers of tools are text. So the pictures come behind them, in a message that the user could have sent. */
function showPictures(
  calls: readonly EntryCall[],
  picturesOf: (call: EntryCall) => readonly Picture[],
): WireMessage[] {
  const content = calls.flatMap((call): WirePart[] => {
    const pictures = picturesOf(call);
    if (pictures.length === 0) return [];
    const shown = pictures.map(({ mimeType, data }): WirePart => {
      return { type: 'image_url', image_url: { url: `data:${mimeType};base64,${data}` } };
    });
    return [{ type: 'text', text: `(From the answer of ${toWireName(call.name)}:)` }, ...shown];
  });
  return content.length > 0 ? [{ role: 'user', content }] : [];
}

function joinTextsToPictures(messages: WireMessage[]): void {
  for (let at = messages.length - 1; at > 0; at--) {
    const [before, { role, content }] = [messages[at - 1]!, messages[at]!];
    if (role !== 'user' || typeof before.content === 'string' || typeof content !== 'string') continue;
    messages.splice(at - 1, 2, { role, content: [...before.content, { type: 'text', text: content }] });
  }
}

/** For a model that takes no pictures, and for whatever is stored. */
export function withoutPictures(messages: readonly WireMessage[]): WireMessage[] {
  return messages.map((message) => {
    if (typeof message.content === 'string') return message;
    const texts = message.content.map((part) => (part.type === 'text' ? part.text : PICTURE_LEFT_OUT));
    return { ...message, content: texts.join('\n') };
  });
}

/** After a turn that failed two messages of the user stand in a row, which some gateways refuse. */
function joinNeighbours(entries: readonly Entry[]): Entry[] {
  const joined: Entry[] = [];
  for (const entry of entries) {
    const last = joined.at(-1);
    if (last?.role !== entry.role || last.calls?.length) joined.push(entry);
    else joined[joined.length - 1] = { ...last, ...entry, text: join(last.text, entry.text) };
  }
  return joined;
}

function join(...texts: string[]): string {
  return texts.filter(Boolean).join('\n\n');
}

export function toWireTool(tool: AgentTool): WireTool {
  const schema = toolInputSchema(tool);
  const parameters = toParameters(schema);
  const name = toWireName(tool.id);
  if (parameters !== 'unsound') {
    return { type: 'function', function: { name, description: tool.description, parameters } };
  }
  const description = `${tool.description}\n\nThe server describes its input so: ${JSON.stringify(schema)}`;
  return {
    type: 'function',
    function: { name, description, parameters: { type: 'object', properties: {} } },
  };
}

/**
 * The name a gateway accepts for a tool: its id, or for ids with other characters (user-named tool servers) or
 * too many of them a readable stand-in that differs for every id and is the same in every run.
 */
export function toWireName(id: string): string {
  if (/^[\w-]{1,64}$/.test(id)) return id;
  const mark = createHash('sha256').update(id).digest('hex').slice(0, 10);
  return `${id.replace(/[^\w-]+/g, '_').slice(0, 53)}_${mark}`;
}

/** The model's id as the gateway knows it. */
export function toWireModel(id: string): string {
  return id.startsWith('custom/') ? id.slice('custom/'.length) : id;
}
