import type { Readable, Writable } from 'node:stream';
import type { ConnectionTransport } from 'puppeteer-core';

/** Protocol messages over two pipes, each ended by a zero byte. */
export class PipeTransport implements ConnectionTransport {
  onmessage?: (message: string) => void;
  onclose?: () => void;
  private parts: Buffer[] = [];

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.read(chunk));
    input.on('close', () => this.onclose?.());
    // A browser that ends breaks the pipes: its exit tells about it.
    input.on('error', () => {});
    output.on('error', () => {});
  }

  send(message: string): void {
    this.output.write(`${message}\0`);
  }

  close(): void {
    this.output.end();
  }

  private read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      this.parts.push(chunk.subarray(start, end));
      const message = Buffer.concat(this.parts).toString();
      this.parts = [];
      start = end + 1;
      // One message at a time: a listener may wait for an answer that comes in this very chunk.
      setImmediate(() => this.onmessage?.(message));
    }
    this.parts.push(chunk.subarray(start));
  }
}
