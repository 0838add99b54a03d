/** What a JSON file holds. Some programs begin every text with a byte order mark, which the parser takes for a fault. */
export function parseJson(text: string): ReturnType<typeof JSON.parse> {
  return JSON.parse(text.replace(/^\uFEFF/, ''));
}

/** What a JSON text holds; nothing for any other text. */
export function tryParseJson(text: string): unknown {
  try {
    return parseJson(text);
  } catch {
    return undefined;
  }
}
