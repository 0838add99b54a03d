import type { Readable } from 'node:stream';
import { messageOf } from '../errors';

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
  /**
   * Only for a page that is made to be shown in a frame: what it may load and run, as a content security policy
   * ("default-src 'none'; script-src 'unsafe-inline'"). Without one no script of a page runs. Either way the page has an
   * origin of its own, and nothing of the studio, its files included, is within its reach.
   */
  policy?: string;
}

export type SchemeHandler = (request: SchemeRequest) => SchemeAnswer | Promise<SchemeAnswer>;

/**
 * Addresses of our own, answered by the main process: the page reaches `asset://x/y` as `/~asset/x/y`.
 * Ranges and content types are the handler's business.
 */
export class Schemes {
  private readonly handlers = new Map<string, SchemeHandler>();

  /** Register before the first window opens. */
  handle(scheme: string, handler: SchemeHandler): void {
    if (!/^[a-z][a-z0-9+.-]*$/.test(scheme)) throw new Error(`"${scheme}" is not the name of a scheme`);
    if (this.handlers.has(scheme)) throw new Error(`A handler for ${scheme}:// is registered already`);
    this.handlers.set(scheme, handler);
  }

  removeHandler(scheme: string): void {
    this.handlers.delete(scheme);
  }

  names(): string[] {
    return [...this.handlers.keys()];
  }

  async answer(scheme: string, request: SchemeRequest): Promise<SchemeAnswer> {
    const handler = this.handlers.get(scheme);
    if (!handler) return { status: 404, body: `Nobody answers ${scheme}://` };
    try {
      return await handler(request);
    } catch (error) {
      return { status: 500, body: messageOf(error) };
    }
  }
}
