import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { messageOf } from '../../errors';
import { networkVariables } from '../../network';
import { isRecord } from '../isRecord';
import { patientDispatcher } from '../patientDispatcher';
import type { JsonSchema } from '../types/tools';
import { unlessAborted } from '../unlessAborted';

export interface McpLogRecord {
  level: string;
  message: string;
}

export type McpServerDefinition =
  | { url: URL; headers?: Record<string, string>; log(r: McpLogRecord): void }
  | {
      command: string;
      args: string[];
      env?: Record<string, string>;
      /** Where the program starts, and writes what it names no place for. */
      folder?: string;
      log(r: McpLogRecord): void;
    };

export interface McpTool {
  description?: string;
  inputSchema: JsonSchema;
  /** The server says of it that it may destroy something. One that only reads does not, whatever else is said of it. */
  isDestructive?: boolean;
  /** Answers the server's raw result. */
  execute?(args: object, context: TimeLimit & { abortSignal?: AbortSignal }): Promise<unknown>;
}

export interface TimeLimit {
  /** A minute by default: some tools work for many. */
  timeoutMs?: number;
}

const DEFAULT_LIMIT_MS = 60_000;
/** More than a timer can hold would be no time at all. */
const LONGEST_LIMIT_MS = 2 ** 31 - 1;
const LONGEST_SIGN_OF_LIFE_MS = 30_000;

/** One connection to a tool server. */
export class McpClient {
  readonly #name: string;
  readonly #definition: McpServerDefinition;
  readonly #listeners = new Set<(reason: string) => void>();
  readonly #toolListeners = new Set<() => void>();
  #client: Client | undefined;
  /** Set once the connection is open. */
  #open = false;
  /** What the connection told last about a fault. */
  #fault = '';
  #checking = false;
  /** Aborted when the connection is closed, be it open or still being made. */
  #session = new AbortController();
  /** The ends of the connections that were let go. */
  #leaving: Promise<unknown> = Promise.resolve();

  constructor(name: string, definition: McpServerDefinition) {
    this.#name = name;
    this.#definition = definition;
  }

  get connected(): boolean {
    return this.#open;
  }

  /** Tells when an open connection ends by itself, not through `disconnect`. Answers how to stop listening. */
  onEnded(listener: (reason: string) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** Tells when the server says that its tools are others now. Answers how to stop listening. */
  onToolsChanged(listener: () => void): () => void {
    this.#toolListeners.add(listener);
    return () => void this.#toolListeners.delete(listener);
  }

  /** Opens the connection, in the place of an earlier one. Rejects when it is closed before it is open. */
  async connect({ timeoutMs = DEFAULT_LIMIT_MS }: TimeLimit = {}): Promise<void> {
    const closed = this.#letGo();
    this.#fault = '';
    const session = new AbortController();
    this.#session = session;
    const { signal } = session;
    const late = setTimeout(
      () => {
        const reason = `The tool server "${this.#name}" did not answer within ${timeoutMs / 1000} s.`;
        session.abort(new Error(reason));
      },
      Math.min(timeoutMs, LONGEST_LIMIT_MS),
    );
    try {
      await unlessAborted(
        signal,
        closed.catch((error) => this.#log('warning', `Closing failed: ${error}`)),
      );
      await unlessAborted(signal, this.#establish(signal));
      this.#open = true;
    } catch (error) {
      if (this.#session === session) void this.#letGo().catch(() => {});
      throw error;
    } finally {
      clearTimeout(late);
    }
  }

  async #establish(signal: AbortSignal): Promise<void> {
    const definition = this.#definition;
    if ('command' in definition) {
      await this.#begin(await this.#stdio(definition), signal);
      return;
    }
    const { SSEClientTransport, SseError, StreamableHTTPClientTransport } = await import('./sdk');
    const { url, headers } = definition;
    const options = { requestInit: { headers }, fetch: fetchPatiently };
    try {
      await this.#begin(new SSEClientTransport(url, options), signal);
    } catch (error) {
      // A server that speaks only the newer protocol refuses the opening request of the older one, or misses a session.
      if (!(error instanceof SseError) || ![400, 404, 405].includes(error.code ?? 0)) throw error;
      await this.#begin(new StreamableHTTPClientTransport(url, options), signal);
    }
  }

  /** Resolves when the server's process has ended, also one that was let go before. */
  async disconnect(): Promise<void> {
    await this.#letGo();
    await this.#leaving;
  }

  #letGo(): Promise<void> {
    this.#session.abort(new Error(`The connection to the tool server "${this.#name}" was closed.`));
    const client = this.#client;
    this.#client = undefined;
    this.#open = false;
    const closed = client?.close() ?? Promise.resolve();
    this.#leaving = Promise.allSettled([this.#leaving, closed]);
    return closed;
  }

  forceReconnect(limit?: TimeLimit): Promise<void> {
    return this.connect(limit);
  }

  /** The server's tools as they are now, by name. */
  async tools({ timeoutMs = DEFAULT_LIMIT_MS }: TimeLimit = {}): Promise<Record<string, McpTool>> {
    const { ResultSchema } = await import('./sdk');
    const tools: Record<string, McpTool> = {};
    const seen = new Set<string | undefined>();
    const signal = AbortSignal.timeout(Math.min(timeoutMs, LONGEST_LIMIT_MS));
    let cursor: string | undefined;
    do {
      seen.add(cursor);
      const request = { method: 'tools/list' as const, params: { cursor } };
      const page = await this.#ask((client) =>
        client.request(request, ResultSchema, { timeout: LONGEST_LIMIT_MS, signal }),
      );
      for (const tool of Array.isArray(page.tools) ? page.tools : []) {
        const { name, description, inputSchema, annotations } = isRecord(tool) ? tool : {};
        // One that cannot be called must not cost the others.
        if (typeof name !== 'string') continue;
        tools[name] = {
          description: typeof description === 'string' ? description : undefined,
          inputSchema: isRecord(inputSchema) ? inputSchema : { type: 'object' },
          isDestructive:
            isRecord(annotations) &&
            annotations.destructiveHint === true &&
            annotations.readOnlyHint !== true,
          execute: (args, context) => this.#call(name, args, context),
        };
      }
      cursor = typeof page.nextCursor === 'string' ? page.nextCursor : undefined;
      // Some servers name the same page again and again.
    } while (cursor && !seen.has(cursor));
    return tools;
  }

  async #call(
    name: string,
    args: object,
    { abortSignal: signal, timeoutMs = DEFAULT_LIMIT_MS }: TimeLimit & { abortSignal?: AbortSignal },
  ): Promise<unknown> {
    const { ResultSchema } = await import('./sdk');
    const request = { method: 'tools/call' as const, params: { name, arguments: { ...args } } };
    const timeout = Math.min(timeoutMs, LONGEST_LIMIT_MS);
    return this.#ask((client) => client.request(request, ResultSchema, { timeout, signal }));
  }

  /** A line that broke while this machine slept looks as if it stood: an answer that never came is looked into. */
  async #ask<T>(request: (client: Client) => Promise<T>): Promise<T> {
    const client = this.#connected();
    try {
      return await request(client);
    } catch (error) {
      const { ErrorCode, McpError } = await import('./sdk');
      const isUnanswered = !(error instanceof McpError) || error.code === ErrorCode.RequestTimeout;
      if (isUnanswered && 'url' in this.#definition) void this.#endIfDead(client);
      throw error;
    }
  }

  #connected(): Client {
    if (!this.#client) throw new Error(`The tool server "${this.#name}" is not connected.`);
    return this.#client;
  }

  async #begin(transport: Transport, signal: AbortSignal): Promise<void> {
    const { Client, LoggingMessageNotificationSchema, ToolListChangedNotificationSchema } = await import(
      './sdk'
    );
    signal.throwIfAborted();
    const client = new Client({ name: this.#name, version: '1.0.0' });
    client.setNotificationHandler(LoggingMessageNotificationSchema, ({ params: { level, data } }) =>
      this.#log(level, typeof data === 'string' ? data : JSON.stringify(data)),
    );
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => {
      if (this.#client === client) this.#tell([...this.#toolListeners]);
    });
    client.onerror = (error) => {
      this.#log('error', error.message);
      this.#fault = error.message;
      // A child process that ends closes its connection by itself.
      if ('url' in this.#definition) void this.#endIfDead(client);
    };
    client.onclose = () => this.#ended(client);
    this.#client = client;
    try {
      await client.connect(transport, { timeout: LONGEST_LIMIT_MS });
    } catch (error) {
      if (this.#client === client) this.#client = undefined;
      await client.close().catch(() => {});
      throw error;
    }
  }

  /** A connection over the network may break without being closed: only an answer tells. */
  async #endIfDead(client: Client): Promise<void> {
    if (this.#client !== client || !this.#open || this.#checking) return;
    this.#checking = true;
    try {
      await client.ping({ timeout: LONGEST_SIGN_OF_LIFE_MS });
    } catch (error) {
      const { ErrorCode, McpError } = await import('./sdk');
      const alive = error instanceof McpError && error.code === ErrorCode.MethodNotFound;
      if (!alive) await client.close().catch(() => {});
    } finally {
      this.#checking = false;
    }
  }

  #ended(client: Client): void {
    if (this.#client !== client || !this.#open) return;
    this.#client = undefined;
    this.#open = false;
    // What a child process wrote wrongly was not its end.
    const fault = 'url' in this.#definition ? this.#fault : '';
    const reason = fault || 'The server has closed the connection.';
    this.#tell([...this.#listeners].map((listener) => () => listener(reason)));
  }

  #tell(listeners: (() => void)[]): void {
    for (const listener of listeners) {
      try {
        listener();
      } catch (error) {
        this.#log('error', `A listener failed: ${messageOf(error)}`);
      }
    }
  }

  async #stdio({
    command,
    args,
    env,
    folder: cwd,
  }: {
    command: string;
    args: string[];
    env?: Record<string, string>;
    folder?: string;
  }): Promise<Transport> {
    const { StdioClientTransport } = await import('./sdk');
    const transport = new StdioClientTransport({
      command,
      args,
      env: { ...networkVariables(env), ...env },
      cwd,
      stderr: 'pipe',
    });
    if (transport.stderr) {
      const lines = createInterface({ input: transport.stderr as Readable });
      lines.on('line', (line) => line.trim() && this.#log('stderr', line));
    }
    return transport;
  }

  #log(level: string, message: string): void {
    this.#definition.log({ level, message });
  }
}

/** A server may be silent for hours, and a tool may work as long: each call has its own limit. */
function fetchPatiently(url: string | URL, init?: RequestInit): Promise<Response> {
  return fetch(url, { ...init, dispatcher: patientDispatcher() } as RequestInit);
}
