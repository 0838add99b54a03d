import { randomUUID } from 'node:crypto';
import type { Call, CallPhase, CallStatus, RunEntry } from '../state';
import type { MessageRow } from '../storage/storage';
import { jsonWithoutMedia, withoutMedia } from '../withoutMedia';
import { shorten } from './shorten';
import { estimateTokens } from './tokens';

/** In tokens. Less than a running agent is given: what it has seen is on disk, and it can look again. */
const LONGEST_VALUE = 8_000;

/** A stored message, as the memory viewer reads it too. */
interface StoredMessage {
  parts: { type: 'text'; text: string }[];
  toolInvocations?: StoredInvocation[];
  isBrokenOff?: true;
}

interface StoredInvocation {
  toolCallId?: string;
  toolName: string;
  status: CallStatus | 'interrupted';
  input: unknown;
  output?: unknown;
}

export function writeMessage(entry: RunEntry): string {
  const text = withoutMedia(entry.text);
  const message: StoredMessage = { parts: text ? [{ type: 'text', text }] : [] };
  if (entry.isBrokenOff) message.isBrokenOff = true;
  if (entry.calls?.length) {
    message.toolInvocations = entry.calls.map(({ id, name, args, phase }) => ({
      toolCallId: id,
      toolName: name,
      input: shortenArgs(args),
      ...(phase.at === 'end'
        ? { status: phase.status, output: shortened(withoutMedia(phase.output)) }
        : { status: 'interrupted' }),
    }));
  }
  return JSON.stringify(message);
}

export function readMessage(row: MessageRow): RunEntry {
  const entry: RunEntry = {
    role: row.role === 'assistant' ? 'assistant' : 'user',
    text: '',
    at: row.createdAt,
    ...(row.turnId && { turnId: row.turnId }),
  };
  const { parts = [], toolInvocations = [], isBrokenOff } = parse(row.content);
  if (isBrokenOff) entry.isBrokenOff = true;
  entry.text = parts.map((part) => part.text).join('\n');
  if (toolInvocations.length > 0) entry.calls = toolInvocations.map(readInvocation);
  return entry;
}

/** The message with a text of at most so many tokens. */
export function withShorterText(row: MessageRow, room: number): MessageRow {
  const entry = readMessage(row);
  return { ...row, content: writeMessage({ ...entry, text: shorten(entry.text, room) }) };
}

function parse(content: string): Partial<StoredMessage> {
  try {
    return JSON.parse(content);
  } catch {
    return { parts: [{ type: 'text', text: content }] };
  }
}

function readInvocation({ toolCallId, toolName, status, input, output }: StoredInvocation): Call {
  const isRecord = typeof input === 'object' && input !== null && !Array.isArray(input);
  return {
    id: toolCallId ?? randomUUID(),
    name: toolName,
    args: isRecord ? (input as Record<string, unknown>) : { shortened: input },
    phase: readPhase(status, output),
  };
}

function readPhase(status: StoredInvocation['status'], output: unknown): CallPhase {
  if (status === 'interrupted' || output === undefined) return { at: 'interrupted' };
  return { at: 'end', status, output: typeof output === 'string' ? output : JSON.stringify(output) };
}

/** The value of a JSON text, or a shorter text when it is long. */
function shortened(json: string): unknown {
  if (estimateTokens(json) > LONGEST_VALUE) return shorten(json, LONGEST_VALUE);
  try {
    return JSON.parse(json);
  } catch {
    return json;
  }
}

/** Cuts long texts within the arguments first: an agent should meet its calls in the form in which it made them. */
export function shortenArgs(args: Call['args']): unknown {
  const cut = (_: string, member: unknown) =>
    typeof member === 'string' ? shorten(member, LONGEST_VALUE / 2) : member;
  return shortened(JSON.stringify(JSON.parse(jsonWithoutMedia(args), cut)));
}
