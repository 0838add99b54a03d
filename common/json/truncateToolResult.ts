import { isPlainObject } from './plainObject';
import { tryParseJson } from './tryParseJson';

/** The longest text of one tool result or message part that is kept, in characters. */
export const MESSAGE_CONTENT_LIMIT = 32_768;

const NOTE_LENGTH = 60;
const NOTE = /… \(truncated, [\d.,\s]+ chars total\)$/;

/** A text that was cut before is a little longer than the limit. It stays, with the true length in its note. */
export function truncateText(text: string, limit = MESSAGE_CONTENT_LIMIT): string {
  const isCut = text.length <= limit + NOTE_LENGTH && NOTE.test(text.slice(-NOTE_LENGTH));
  if (text.length <= limit || isCut) return text;
  return `${text.slice(0, limit)}\n\n… (truncated, ${text.length.toLocaleString('en-US')} chars total)`;
}

export function truncateToolResult(text: string): string {
  return truncateText(text);
}

/** For the chat history: a picture inside a result is dropped, since its file lies in the project. */
export function truncateToolResultForStorage(text: string): string {
  return truncateText(withoutPicture(text));
}

function withoutPicture(text: string): string {
  if (!text.includes('"imageB64"')) return text;
  const result = tryParseJson(text);
  if (!isPlainObject(result) || !result.imageB64) return text;
  const { imageB64: _, ...rest } = result;
  return JSON.stringify(rest);
}
