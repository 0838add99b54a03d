/**
 * Reads a streamed chat answer and returns its whole text. `onDelta` hears of each new piece, with the text
 * so far. Lines that are no JSON are skipped, and so is a last line without its end.
 */
export async function readChatStream(
  body: AsyncIterable<Uint8Array>,
  onDelta: (piece: string, text: string) => void,
): Promise<string> {
  // One decoder for the whole stream: a letter may be cut between two chunks.
  const decoder = new TextDecoder();
  let text = '';
  let unfinished = '';
  for await (const chunk of body) {
    const lines = (unfinished + decoder.decode(chunk, { stream: true })).split('\n');
    unfinished = lines.pop()!;
    for (const line of lines) {
      const piece = pieceIn(line.trim());
      if (!piece) continue;
      text += piece;
      onDelta(piece, text);
    }
  }
  return text;
}

function pieceIn(line: string): string | undefined {
  if (!line.startsWith('data: ')) return undefined;
  try {
    const content = JSON.parse(line.slice(6))?.choices?.[0]?.delta?.content;
    return typeof content === 'string' ? content : undefined;
  } catch {
    return undefined; // "[DONE]", or noise
  }
}
