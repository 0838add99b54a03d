import { GatewayError } from './errors';

/** A picture in an answer takes some of it. In letters, as they are held in memory. */
const LONGEST = 64 * 2 ** 20;

function checkLength(length: number): void {
  if (length <= LONGEST) return;
  // It would be as long, and paid, again.
  throw new GatewayError('Model gateway sent an unreadable answer: more than 64 MB in one piece.', {
    passing: false,
  });
}

/**
 * The data of each event of an event stream; `onData` is told of every received piece, comments included. A plain record
 * under this name is taken as it is.
 */
export async function* readEvents(
  body: ReadableStream<Uint8Array>,
  onData: () => void,
): AsyncGenerator<string> {
  let rest = '';
  let data: string[] = [];
  let length = 0;
  let record: string[] | undefined;
  let begun = false;
  for await (const piece of readPieces(body, onData, '\n\n')) {
    // Only what is new is searched: a line may come in thousands of pieces.
    const lines = piece.split('\n');
    lines[0] = rest + lines[0];
    rest = lines.pop() ?? '';
    for (const raw of lines) {
      const line = raw.endsWith('\r') ? raw.slice(0, -1) : raw;
      if (!begun && line.trimStart().startsWith('{')) record = [];
      begun ||= line.trim() !== '';
      if (record) {
        record.push(line);
        length += line.length;
      } else if (line.startsWith('data:')) {
        data.push(line.startsWith('data: ') ? line.slice(6) : line.slice(5));
        length += line.length;
      } else if (line === '' && data.length > 0) {
        yield data.join('\n');
        data = [];
        length = 0;
      }
    }
    checkLength(length + rest.length);
  }
  if (record) yield record.join('\n');
}

/** The whole of a body, up to the same length. */
export async function readText(response: Response, onData: () => void = () => {}): Promise<string> {
  let text = '';
  if (!response.body) return text;
  for await (const piece of readPieces(response.body, onData)) {
    text += piece;
    checkLength(text.length);
  }
  return text;
}

/** The body as text, with `end` behind it. */
async function* readPieces(
  body: ReadableStream<Uint8Array>,
  onData: () => void,
  end = '',
): AsyncGenerator<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      onData();
      // A character may be split between two pieces.
      yield done ? decoder.decode() + end : decoder.decode(value, { stream: true });
      if (done) return;
    }
  } finally {
    // Leaving early closes the connection, so that the gateway stops writing.
    reader.cancel().catch(() => {});
  }
}
