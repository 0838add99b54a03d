import { type ChatMessage, hasCallFailed, type MessagePart, pathNamedIn } from '../../../common/chat';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { getMessageText } from './chatMessages';

export interface WrittenFile {
  filePath: string;
  size?: number;
}

/** The files that the tools of a reply have written. */
export function extractWrittenFiles({ parts = [] }: Pick<ChatMessage, 'parts'>): WrittenFile[] {
  return parts
    .filter(({ type, toolName }) => type === 'tool-result' && isWritingTool(toolName))
    .flatMap((result) => {
      const isOfResult = ({ type, toolCallId }: MessagePart) =>
        type === 'tool-call' && toolCallId !== undefined && toolCallId === result.toolCallId;
      return readWrittenFile(result, parts.find(isOfResult)) ?? [];
    });
}

export function hasWriteToolResult({ parts = [] }: Pick<ChatMessage, 'parts'>): boolean {
  return parts.some(({ type, toolName }) => type === 'tool-result' && isWritingTool(toolName));
}

function isWritingTool(toolName = ''): boolean {
  return toolName.toLowerCase().includes('write');
}

function readWrittenFile({ content, end }: MessagePart, call?: MessagePart): WrittenFile | undefined {
  if (end && end !== 'complete') return undefined;
  const record = parseRecord(content);
  const asked = call && pathNamedIn(parseRecord(call.content) ?? {});
  if (!record) return asked ? { filePath: asked } : findNamedFile(content);
  const path = record.filePath || record.path || record.relativePath || asked;
  const size = record.size ?? record.bytesWritten;
  if (!path) return undefined;
  return typeof size === 'number' ? { filePath: String(path), size } : { filePath: String(path) };
}

/** "Saved to notes/a.md (12 bytes)": the path ends at a bracket, or with the text. */
function findNamedFile(text: string): WrittenFile | undefined {
  for (const { 0: phrase, index } of text.matchAll(/(?:已写入|written to|wrote to|saved to)\s+/gi)) {
    const [line = '', ...others] = text.slice(index + phrase.length).split('\n');
    const bracket = line.search(/[[(]/);
    const isEnd = /^(?:[[(]|$)/.test(others.join('\n').trimStart());
    const filePath = (bracket < 0 ? line : line.slice(0, bracket)).trim();
    if (filePath && (bracket > 0 || isEnd)) return { filePath };
  }
  return undefined;
}

const PATH_LINES = [
  /^~\/\.tessaloom/,
  /^(?:[A-Z]:)?[\\/]\S+[\\/]projects[\\/]/,
  /^(?:[A-Z]:)?[\\/]Users[\\/].*\.md/,
  /^Tool result:/,
  /^\/[\w/~-]*\.md$/,
];

/** A text without the lines that only tell of files on this computer. */
export function stripPathLines(text: string): string {
  return text
    .split('\n')
    .filter((line) => !PATH_LINES.some((pattern) => pattern.test(line)))
    .join('\n')
    .trim();
}

/** A reply as the text of its stage's document: the same for every stage. */
export const cleanStageOutput = stripPathLines;

/** What a tool says that has failed, in a reply of an earlier version, where its result is no record. */
export const TOOL_FAILURE = /no results found|failed|error\b|not found|unavailable/i;

/** Whether a reply is worth being taken over into its stage's document. */
export function isSuccessfulStageResult(message: Pick<ChatMessage, 'role' | 'content' | 'parts'>): boolean {
  if (message.role !== 'assistant') return false;
  const text = getMessageText(message);
  const verdict = parseRecord(/```(?:json)?([\s\S]*?)```/.exec(text)?.[1] ?? text)?.success;
  if (typeof verdict === 'boolean') return verdict;

  const { parts = [] } = message;
  const results = parts.filter(({ type }) => type === 'tool-result');
  const hasOnlyFailures = results.length > 0 && results.every(hasFailed);
  if (hasOnlyFailures && parts.some(({ type }) => type === 'tool-call')) return false;
  return text !== '';
}

function hasFailed(result: MessagePart): boolean {
  const { content } = result;
  return hasCallFailed(result, parseRecord(content) ?? {}) ?? TOOL_FAILURE.test(content);
}

function parseRecord(text: string): Record<string, unknown> | undefined {
  const value = text.trimStart().startsWith('{') ? tryParseJson(text) : undefined;
  return isPlainObject(value) ? value : undefined;
}
