import { isPlainObject, textOf } from '../json';
import type { CallEnd, MessagePart } from './ChatMessage';

const ENDS: readonly string[] = ['complete', 'error', 'declined', 'skipped'] satisfies CallEnd[];

export function toCallEnd(status: unknown): CallEnd | undefined {
  return typeof status === 'string' && ENDS.includes(status) ? (status as CallEnd) : undefined;
}

/**
 * Whether a tool could not do what it was asked: how its call ended tells, then the answer's own word. Nothing for replies
 * of earlier versions, which do not know how their calls ended.
 */
export function hasCallFailed(
  { end }: Pick<MessagePart, 'end'>,
  answer: Record<string, unknown>,
): boolean | undefined {
  return end && (end === 'error' || answer.success === false || answer.ok === false);
}

/** The file or folder that the arguments or the answer of a call name. */
export function pathNamedIn(record: Record<string, unknown>): string | undefined {
  const { filePath, path, relativePath, dirPath, file_path: snakePath, filename } = record;
  return [filePath, path, relativePath, dirPath, snakePath, filename].map(textOf).find(Boolean);
}

/** The addresses of the pictures in a tool's answer that are kept as files. */
export function picturesInAnswer(answer: unknown): string[] {
  const content = isPlainObject(answer) && Array.isArray(answer.content) ? answer.content : [];
  return content.flatMap((item) => {
    const isKept = isPlainObject(item) && item.type === 'image' && /^projectfile:/.test(String(item.data));
    return isKept ? String(item.data) : [];
  });
}
