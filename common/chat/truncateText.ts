/** The most characters of one tool result or message part that are stored and shown. */
export const MESSAGE_CONTENT_LIMIT = 32_768;

/** The text, or its first `limit` characters with a note of its full length. Cutting a cut text changes nothing. */
export function truncateText(text: string, limit = MESSAGE_CONTENT_LIMIT): string {
  if (text.length <= limit || /^\n\n… \(truncated, [^()]+ chars total\)$/.test(text.slice(limit, limit + 100)))
    return text;
  return `${text.slice(0, limit)}\n\n… (truncated, ${text.length.toLocaleString()} chars total)`;
}

/** What is kept of a tool's result: no picture data, and no more than the limit. */
export function truncateToolResultForStorage(text: string): string {
  return truncateText(withoutPicture(text));
}

function withoutPicture(text: string): string {
  if (!text.trimStart().startsWith('{') || !text.includes('"imageB64"')) return text;
  try {
    const { imageB64, ...rest } = JSON.parse(text);
    return imageB64 ? JSON.stringify(rest) : text;
  } catch {
    return text;
  }
}
