import { isPlainObject, textOf, tryParseJson } from '../../../common/json';

export interface ToolInvocation {
  toolName?: string;
  status?: string;
  input?: unknown;
  output?: unknown;
}

/** What the agents have stored of a message; a text that is none of theirs stands for itself, also when it is JSON. */
export function parseStoredMessageContent(content: string): {
  text: string;
  toolInvocations: ToolInvocation[];
} {
  const stored = tryParseJson(content);
  const { parts, toolInvocations } = isPlainObject(stored) ? stored : {};
  if (!parts && !toolInvocations) return { text: content, toolInvocations: [] };
  const texts = (Array.isArray(parts) ? parts : []).flatMap((part) =>
    isPlainObject(part) && part.type === 'text' ? (textOf(part.text) ?? []) : [],
  );
  const calls = Array.isArray(toolInvocations) ? toolInvocations.filter(isPlainObject) : [];
  return { text: texts.join('\n'), toolInvocations: calls as ToolInvocation[] };
}

const LONGEST_CELL = 80;

/** JSON on one line, cut short. */
export function abbreviateJson(value: unknown, limit = LONGEST_CELL): string {
  let json: string;
  try {
    json = JSON.stringify(value) ?? '[Object]';
  } catch {
    return '[Object]';
  }
  return json.length > limit ? `${json.slice(0, limit)}…` : json;
}
