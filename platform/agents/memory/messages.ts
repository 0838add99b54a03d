import { randomUUID } from 'node:crypto';
import type { Call, CallPhase, CallStatus, RunEntry } from '../run/state';
import { jsonWithoutMedia } from '../spans/redact';
import type { MessageRow } from '../storage/storage';

const LONGEST_VALUE = 32_768;

/** A stored message, as the memory viewer reads it too. */
interface StoredMessage {
  parts: { type: 'text'; text: string }[];
  toolInvocations?: StoredInvocation[];
}

interface StoredInvocation {
  toolCallId?: string;
  toolName: string;
  status: CallStatus | 'interrupted';
  input: unknown;
  output?: unknown;
}

export function writeMessage(entry: RunEntry): string {
  const message: StoredMessage = { parts: entry.text ? [{ type: 'text', text: entry.text }] : [] };
  if (entry.calls?.length) {
    message.toolInvocations = entry.calls.map(({ id, name, args, phase }) => ({
      toolCallId: id,
      toolName: name,
      input: shortened(jsonWithoutMedia(args)),
      ...(phase.at === 'end'
        ? { status: phase.status, output: shortened(phase.output) }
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
  };
  const { parts = [], toolInvocations = [] } = parse(row.content);
  entry.text = parts.map((part) => part.text).join('\n');
  if (toolInvocations.length > 0) entry.calls = toolInvocations.map(readInvocation);
  return entry;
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

/** The value of a JSON text, or its beginning as text when it is long. */
function shortened(json: string): unknown {
  if (json.length > LONGEST_VALUE) return json.slice(0, LONGEST_VALUE);
  try {
    return JSON.parse(json);
  } catch {
    return json;
  }
}
