import type { Readable } from 'node:stream';

export interface SchemeRequest {
  /** The address as it was written: `asset://My-Film/a%20b.png`, nothing folded or decoded. */
  url: string;
  method: 'GET' | 'HEAD';
  /** Names in lower case. */
  headers: Record<string, string | undefined>;
  /** Aborted when the window no longer wants the answer. */
  signal: AbortSignal;
}

export interface SchemeAnswer {
  status: number;
  headers?: Record<string, string>;
  body?: string | Uint8Array | Readable | ReadableStream<Uint8Array>;
}

export type SchemeHandler = (request: SchemeRequest) => SchemeAnswer | Promise<SchemeAnswer>;

/**
 * Addresses of our own, answered by the main process: the page reaches `asset://x/y` as `/~asset/x/y`.
 * Ranges and content types are the handler's business.
 */
export interface Schemes {
  handle(scheme: string, handler: SchemeHandler): void;
  removeHandler(scheme: string): void;
}
