import { ThoughtSplitter } from '../../../platform/agents';

/**
 * Reads a streamed chat answer and returns its text, with the service's word for its end. `onDelta` hears of each new
 * piece, with the text so far. Lines that are no JSON are skipped, and so is a last line without its end.
 */
export async function readChatStream(
  body: AsyncIterable<Uint8Array>,
  onDelta: (piece: string, text: string) => void,
): Promise<{ text: string; finishReason: unknown }> {
  // One decoder for the whole stream: a letter may be cut between two chunks.
  const decoder = new TextDecoder();
  let text = '';
  let unfinished = '';
  let finishReason: unknown;
  const thoughts = new ThoughtSplitter();
  const take = (pieces?: { text: string }) => {
    if (!pieces?.text) return;
    text += pieces.text;
    onDelta(pieces.text, text);
  };
  for await (const chunk of body) {
    const lines = (unfinished + decoder.decode(chunk, { stream: true })).split('\n');
    unfinished = lines.pop()!;
    for (const line of lines) {
      const choice = choiceIn(line.trim());
      finishReason = choice?.finish_reason || finishReason;
      const content = choice?.delta?.content;
      take(typeof content === 'string' ? thoughts.add(content) : undefined);
    }
  }
  take(thoughts.end());
  return { text, finishReason };
}

function choiceIn(line: string): { delta?: { content?: unknown }; finish_reason?: unknown } | undefined {
  if (!line.startsWith('data: ')) return undefined;
  try {
    return JSON.parse(line.slice(6))?.choices?.[0];
  } catch {
    return undefined; // "[DONE]", or noise
  }
}
