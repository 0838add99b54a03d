import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { inspect } from 'node:util';
import { certificate } from '../certificate';
import { type Match, matches, type RecordedRequest, recordRequest } from './RecordedRequest';

/** An answer, or a fault: every way in which a service can let its client down. */
export interface Answer {
  status?: number;
  headers?: Record<string, string>;
  json?: unknown;
  body?: string | Uint8Array | AsyncIterable<string | Uint8Array>;
  /** Milliseconds before the headers, or what they wait for. */
  delay?: number | Promise<unknown>;
  /** Never answers. */
  hang?: boolean;
  /** Breaks the connection without an answer. */
  reset?: boolean;
  /** Breaks the connection after so many bytes of the body. */
  cutAfter?: number;
  /** How often a scripted answer is given (default 1; Infinity: for good). */
  times?: number;
}

export type Handler = (request: RecordedRequest, parts: string[]) => Answer | Promise<Answer>;

interface Secret {
  name: string;
  value: string;
}

/**
 * One loopback server that plays a service: scripted answers first, then the service's own; every request
 * is recorded. Subclasses add the service's routes.
 */
export class Double {
  readonly requests: RecordedRequest[] = [];
  /** Secrets that belong here, and must reach no other stand-in. */
  readonly secrets: Secret[] = [];
  /** Address without a slash at its end. */
  url = '';
  /** Answers in place of everything else where it gives something: for faults that come at any time. */
  disturb: (request: RecordedRequest) => Answer | undefined = () => undefined;

  /** What tests do by calls, for use by hand: POST "/__double/<name>" with the arguments as JSON. */
  protected readonly controls: Record<string, (args: never) => void> = {
    answer: ({ match = {}, answer }: { match?: Match; answer: Answer }) => this.answer(match, answer),
  };

  private readonly routes: { method: string; path: RegExp; handler: Handler }[] = [];
  private readonly scripted: { match: Match; answer: Answer; left: number }[] = [];
  private readonly unknown: RecordedRequest[] = [];
  private readonly waiting = new Set<() => void>();
  private server: Server | undefined;

  constructor(
    readonly name: string,
    private readonly options: { tls?: boolean } = {},
  ) {}

  async start(): Promise<void> {
    const answer = (incoming: IncomingMessage, response: ServerResponse) =>
      void this.receive(incoming, response).catch((error) => {
        console.error(`[${this.name} stand-in]`, error);
        response.destroy();
      });
    this.server = this.options.tls ? createTlsServer(certificate, answer) : createServer(answer);
    // A busy test may keep this process from answering for longer than the usual five seconds: a client would send its
    // next request into a connection that is just being closed.
    this.server.keepAliveTimeout = 120_000;
    await new Promise<void>((listening) => this.server!.listen(0, '127.0.0.1', listening));
    const scheme = this.options.tls ? 'https' : 'http';
    this.url = `${scheme}://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Fails when a request came that this service does not know and no scripted answer was for. */
  async stop(): Promise<void> {
    this.server?.closeAllConnections();
    await new Promise((closed) => (this.server ? this.server.close(closed) : closed(undefined)));
    const strangers = this.unknown.map(({ method, path }) => `${method} ${path}`);
    if (strangers.length > 0)
      throw new Error(`The ${this.name} stand-in does not know: ${strangers.join(', ')}`);
  }

  /** Answers the next fitting request (or the next `times`) in place of the service; several queue up. */
  answer(match: Match, ...answers: Answer[]): void {
    for (const answer of answers) this.scripted.push({ match, answer, left: answer.times ?? 1 });
  }

  /** The same as `answer`, for scripts of what goes wrong. */
  fail(match: Match, fault: Answer): void {
    this.answer(match, fault);
  }

  seen(match: Match): RecordedRequest[] {
    return this.requests.filter((request) => matches(match, request));
  }

  /** The `count`-th fitting request, as soon as it is there. Says what came before the test runs out of time. */
  async waitFor(match: Match, count = 1, within = 120_000): Promise<RecordedRequest> {
    const deadline = Date.now() + within;
    while (true) {
      const found = this.seen(match)[count - 1];
      if (found) return found;
      const left = deadline - Date.now();
      if (left <= 0) {
        const seen = this.requests.map(({ method, path }) => `${method} ${path}`).join(', ') || 'nothing';
        throw new Error(`The ${this.name} stand-in waited in vain for ${inspect(match)}; it saw ${seen}`);
      }
      let wake!: () => void;
      const woken = new Promise<void>((resolve) => {
        wake = resolve;
      });
      this.waiting.add(wake);
      const timer = setTimeout(wake, left);
      await woken;
      clearTimeout(timer);
      this.waiting.delete(wake);
    }
  }

  /** `path` may hold parts in round brackets, which the handler gets. */
  protected route(method: string, path: string, handler: Handler): void {
    this.routes.push({ method, path: new RegExp(`^${path}$`), handler });
  }

  private async receive(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const request = await recordRequest(incoming);
    response.on('close', () => {
      request.hungUp = !response.writableFinished;
      request.endTime = Date.now();
    });
    if (request.path.startsWith('/__double/')) return send(this.control(request), response);
    this.requests.push(request);
    for (const wake of this.waiting) wake();
    await send(await this.answerTo(request), response);
  }

  private answerTo(request: RecordedRequest): Answer | Promise<Answer> {
    const fault = this.disturb(request);
    if (fault) return fault;
    const script = this.scripted.find(({ match, left }) => left > 0 && matches(match, request));
    if (script) {
      script.left--;
      return script.answer;
    }
    for (const { method, path, handler } of this.routes) {
      const parts = path.exec(request.path);
      if (parts && method === request.method) return handler(request, parts.slice(1).map(decodeURIComponent));
    }
    this.unknown.push(request);
    return {
      status: 501,
      json: { error: { message: `The ${this.name} stand-in does not know this request` } },
    };
  }

  private control(request: RecordedRequest): Answer {
    const name = request.path.slice('/__double/'.length);
    if (name === 'requests') {
      return { json: this.requests.map((seen) => ({ ...seen, body: seen.body.toString() })) };
    }
    const control = this.controls[name];
    if (!control || request.method !== 'POST') {
      return {
        status: 404,
        json: { error: `Known: GET requests, POST ${Object.keys(this.controls).join(', ')}` },
      };
    }
    control(request.json as never);
    return { json: { done: true } };
  }
}

async function send(answer: Answer, response: ServerResponse): Promise<void> {
  if (answer.hang) return;
  await (typeof answer.delay === 'number' ? sleep(answer.delay) : answer.delay);
  if (answer.reset) return void response.destroy();

  const isJson = answer.json !== undefined;
  const body = isJson ? JSON.stringify(answer.json) : (answer.body ?? '');
  const isWhole = typeof body === 'string' || body instanceof Uint8Array;
  const length: Record<string, string> = isWhole ? { 'content-length': String(Buffer.byteLength(body)) } : {};
  const type: Record<string, string> = isJson ? { 'content-type': 'application/json' } : {};
  response.writeHead(answer.status ?? 200, { ...type, ...length, ...answer.headers });
  response.flushHeaders();

  let left = answer.cutAfter ?? Number.POSITIVE_INFINITY;
  for await (const piece of isWhole ? [body] : body) {
    if (response.destroyed) return;
    const bytes = Buffer.from(piece as string);
    if (bytes.length > left) {
      response.write(bytes.subarray(0, left), () => response.destroy());
      return;
    }
    left -= bytes.length;
    response.write(bytes);
  }
  response.end();
}
