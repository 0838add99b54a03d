import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JsonSchema } from '../types';
import { unlessAborted } from '../unlessAborted';

export interface McpLogRecord {
  level: string;
  message: string;
}

export type McpServerDefinition =
  | { url: URL; headers?: Record<string, string>; log(r: McpLogRecord): void }
  | { command: string; args: string[]; env?: Record<string, string>; log(r: McpLogRecord): void };

export interface McpTool {
  description?: string;
  inputSchema: JsonSchema;
  /** Answers the server's raw result. */
  execute?(args: object, context: object): Promise<unknown>;
}

/** The longest time that a timer can hold: connecting and calling have the limits of their callers. */
const NO_LIMIT = { timeout: 2 ** 31 - 1 };
const LONGEST_LISTING = { timeout: 60_000 };

/** One connection to a tool server. */
export class McpClient {
  readonly #name: string;
  readonly #definition: McpServerDefinition;
  #client: Client | undefined;
  /** Aborted when the connection is closed, be it open or still being made. */
  #session = new AbortController();

  constructor(name: string, definition: McpServerDefinition) {
    this.#name = name;
    this.#definition = definition;
  }

  /** Opens the connection, in the place of an earlier one. Rejects when it is closed before it is open. */
  async connect(): Promise<void> {
    const closed = this.disconnect();
    this.#session = new AbortController();
    const { signal } = this.#session;
    await closed.catch((error) => this.#log('warning', `Closing failed: ${error}`));
    await unlessAborted(signal, this.#establish(signal));
  }

  async #establish(signal: AbortSignal): Promise<void> {
    const definition = this.#definition;
    if ('command' in definition) {
      await this.#open(await this.#stdio(definition), signal);
      return;
    }
    const { SSEClientTransport, SseError, StreamableHTTPClientTransport } = await import('./sdk');
    const { url, headers } = definition;
    const options = { requestInit: { headers } };
    try {
      await this.#open(new SSEClientTransport(url, options), signal);
    } catch (error) {
      // A server that speaks only the newer protocol refuses the opening request of the older one, or misses a session.
      if (!(error instanceof SseError) || ![400, 404, 405].includes(error.code ?? 0)) throw error;
      await this.#open(new StreamableHTTPClientTransport(url, options), signal);
    }
  }

  async disconnect(): Promise<void> {
    this.#session.abort(new Error(`The connection to the tool server "${this.#name}" was closed.`));
    const client = this.#client;
    this.#client = undefined;
    await client?.close();
  }

  forceReconnect(): Promise<void> {
    return this.connect();
  }

  /** The server's tools as they are now, by name. */
  async tools(): Promise<Record<string, McpTool>> {
    const client = this.#connected();
    const tools: Record<string, McpTool> = {};
    let cursor: string | undefined;
    do {
      const page = await client.listTools({ cursor }, LONGEST_LISTING);
      for (const { name, description, inputSchema } of page.tools) {
        tools[name] = {
          description,
          inputSchema,
          execute: (args, context) => this.#call(name, args, context),
        };
      }
      cursor = page.nextCursor;
    } while (cursor);
    return tools;
  }

  async #call(name: string, args: object, context: { abortSignal?: AbortSignal }): Promise<unknown> {
    const { ResultSchema } = await import('./sdk');
    const request = { method: 'tools/call' as const, params: { name, arguments: { ...args } } };
    return this.#connected().request(request, ResultSchema, { ...NO_LIMIT, signal: context.abortSignal });
  }

  #connected(): Client {
    if (!this.#client) throw new Error(`The tool server "${this.#name}" is not connected.`);
    return this.#client;
  }

  async #open(transport: Transport, signal: AbortSignal): Promise<void> {
    const { Client, LoggingMessageNotificationSchema } = await import('./sdk');
    signal.throwIfAborted();
    const client = new Client({ name: this.#name, version: '1.0.0' });
    client.setNotificationHandler(LoggingMessageNotificationSchema, ({ params: { level, data } }) =>
      this.#log(level, typeof data === 'string' ? data : JSON.stringify(data)),
    );
    client.onerror = (error) => this.#log('error', error.message);
    this.#client = client;
    try {
      await client.connect(transport, NO_LIMIT);
    } catch (error) {
      if (this.#client === client) this.#client = undefined;
      await client.close().catch(() => {});
      throw error;
    }
  }

  async #stdio({
    command,
    args,
    env,
  }: {
    command: string;
    args: string[];
    env?: Record<string, string>;
  }): Promise<Transport> {
    const { StdioClientTransport } = await import('./sdk');
    const transport = new StdioClientTransport({ command, args, env, stderr: 'pipe' });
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
