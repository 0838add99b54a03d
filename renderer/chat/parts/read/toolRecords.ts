import { jsonrepair } from 'jsonrepair';
import { hasCallFailed, isTruncatedContent, type MessagePart } from '../../../../common/chat';
import { isPlainObject, tryParseJson } from '../../../../common/json';
import { TOOL_FAILURE } from '../../../stores';
import { isReadOrWriteTool } from './toolKinds';

// A part's content is read many times while a message streams, and a result can hold whole files.

/** A rule over one part, followed once for each. */
function oncePerPart<Answer>(read: (part: MessagePart) => Answer): (part: MessagePart) => Answer {
  const known = new WeakMap<MessagePart, { answer: Answer }>();
  return (part) => {
    const before = known.get(part);
    if (before) return before.answer;
    const answer = read(part);
    known.set(part, { answer });
    return answer;
  };
}

/** What a part holds as JSON; an empty record for any other text. */
export const recordOf = oncePerPart(({ content }): Record<string, unknown> => {
  if (!/^\s*[{"]/.test(content)) return {};
  const value = isTruncatedContent(content) ? readCutJson(content) : tryParseJson(unwrapText(content));
  return isPlainObject(value) ? value : {};
});

/** Of a long list that was cut for the transcript, the first items are still good. */
function readCutJson(content: string): unknown {
  try {
    return tryParseJson(jsonrepair(content.slice(0, content.lastIndexOf('… (truncated,')).trimEnd()));
  } catch {
    return undefined;
  }
}

/** Whether a tool has failed. */
export const hasFailed = oncePerPart(
  (part) => hasCallFailed(part, recordOf(part)) ?? isToolResultFailure(part.content, part.toolName),
);

/** For a reply of an earlier version: what is left of its calls is what the tools have answered. */
export function isToolResultFailure(content: string, toolName?: string): boolean {
  const text = content.trim();
  if (!text) return true;
  const isText = isReadOrWriteTool(toolName);
  const value = tryParseJson(text);
  if (isPlainObject(value)) {
    const { success, ok, error } = value;
    if (success === true) return false;
    if (success === false || ok === false || error === true) return true;
    if (typeof error === 'string' && error.trim()) return true;
    if (typeof value.text === 'string' && value.text.trim()) return false;
    if (isText && typeof value.content === 'string') return false;
  } else if (value === undefined && (isText || /^\{\s*"text"\s*:\s*"/.test(text))) {
    // Cut short: it cannot be parsed any more.
    return false;
  }
  return TOOL_FAILURE.test(text);
}

/** Why a tool has failed, in its own words. */
export function failureText(part: MessagePart): string {
  const { error, message, failureReason, text: ofAgent } = recordOf(part);
  const said = [error, message, failureReason, ofAgent].find(
    (text) => typeof text === 'string' && text.trim(),
  );
  return typeof said === 'string' ? said : unwrapText(part.content);
}

/** A text that came as a JSON text, as tools that answer with one have it. */
export function unwrapText(content: string): string {
  const text = content.trim();
  const value = text.startsWith('"') ? tryParseJson(text) : undefined;
  return typeof value === 'string' ? value : content;
}

/** What a tool is called with, as lines that people can judge; a text that is no record stays as it is. */
export function spellOutArgs(args: string): string {
  const record = tryParseJson(args);
  if (!isPlainObject(record)) return args;
  return Object.entries(record)
    .map(([key, value]) => `${key}: ${typeof value === 'string' ? value : JSON.stringify(value)}`)
    .join('\n');
}
