/**
 * The data of each event of an event stream; `onData` is told of every received piece, comments included. A plain record
 * under this name is taken as it is.
 */
export async function* readEvents(
  body: ReadableStream<Uint8Array>,
  onData: () => void,
): AsyncGenerator<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = '';
  let data: string[] = [];
  let record: string[] | undefined;
  let begun = false;
  try {
    for (;;) {
      const { done, value } = await reader.read();
      onData();
      // A character may be split between two pieces, and a line too.
      rest += done ? `${decoder.decode()}\n\n` : decoder.decode(value, { stream: true });
      const lines = rest.split('\n');
      rest = lines.pop() ?? '';
      for (const raw of lines) {
        const line = raw.endsWith('\r') ? raw.slice(0, -1) : raw;
        if (!begun && line.trimStart().startsWith('{')) record = [];
        begun ||= line.trim() !== '';
        if (record) {
          record.push(line);
        } else if (line.startsWith('data:')) {
          data.push(line.startsWith('data: ') ? line.slice(6) : line.slice(5));
        } else if (line === '' && data.length > 0) {
          yield data.join('\n');
          data = [];
        }
      }
      if (!done) continue;
      if (record) yield record.join('\n');
      return;
    }
  } finally {
    // Leaving early closes the connection, so that the gateway stops writing.
    reader.cancel().catch(() => {});
  }
}
