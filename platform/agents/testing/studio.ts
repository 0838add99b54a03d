import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { FilesDouble } from '../../../tests/doubles/files';
import { type ChatRequest, GatewayDouble } from '../../../tests/doubles/gateway';
import { openDatabase } from '../../database';
import {
  type Agent,
  type AgentConfig,
  type AgentRuntime,
  createAgent,
  createAgentRuntime,
  createAgentStorage,
  createMemory,
  type InputMessage,
  type Memory,
  type MemoryOptions,
  type RunStream,
  type SpanConfig,
  type StreamEvent,
  type Workflow,
} from '..';

/** Plays the models that the agents of a test file ask. */
class Gateway extends GatewayDouble {
  asked(model: string): ChatRequest[] {
    return this.requests.map(({ json }) => json as ChatRequest).filter((request) => request.model === model);
  }
}

/** Runs while the tests of the calling file do. */
export function startGateway(): Gateway {
  const gateway = new Gateway(new FilesDouble());
  beforeAll(() => gateway.start());
  afterAll(() => gateway.stop());
  return gateway;
}

/** One studio for all tests of the calling file. */
export function startStudio(gateway: Gateway): Studio {
  const studio = new Studio(gateway);
  afterAll(() => studio.stop());
  return studio;
}

export function user(content: string): InputMessage[] {
  return [{ role: 'user', content }];
}

/** The memory of a new project's supervisor, as the application names it. */
export function newPlace(): { thread: string; resource: string } {
  const resource = randomUUID();
  return { thread: `${resource}/topic`, resource };
}

type AgentParts = Partial<AgentConfig> & { id: string };

/**
 * A runtime over a real database file. `restart` ends it and opens the same file as the next process would; a killed
 * one has no time to store anything.
 */
export class Studio {
  readonly #file: string;
  readonly #gateway: { url: string; key: string };
  readonly #memoryOptions: Partial<MemoryOptions['observationalMemory']['observation']>;
  readonly #reflectAbove: number;
  /** The model that condenses; none unless a test names one. */
  observer: string | undefined;
  database: ReturnType<typeof openDatabase>;
  memory!: Memory;
  runtime!: AgentRuntime;

  constructor(
    gateway: { url: string; key: string },
    observation: Partial<MemoryOptions['observationalMemory']['observation']> = {},
    reflectAbove = 40_000,
  ) {
    this.#gateway = gateway;
    this.#memoryOptions = observation;
    this.#reflectAbove = reflectAbove;
    this.#file = join(mkdtempSync(join(tmpdir(), 'agents-')), 'memory.db');
    this.database = openDatabase(this.#file);
    this.#open();
  }

  endpoint(model: string) {
    return { id: `custom/${model}`, url: `${this.#gateway.url}/v1`, apiKey: this.#gateway.key };
  }

  agent(parts: AgentParts): Agent {
    return createAgent({
      name: parts.id,
      instructions: `You are ${parts.id}.`,
      model: this.endpoint(parts.id),
      memory: this.memory,
      ...parts,
    });
  }

  /** Everything that a process builds at its start. */
  start(c: { agents?: Agent[]; workflows?: Workflow[]; spans?: SpanConfig } = {}): AgentRuntime {
    const byId = <T extends { id: string }>(items: T[] = []) =>
      Object.fromEntries(items.map((item) => [item.id, item]));
    this.runtime = createAgentRuntime({
      agents: byId(c.agents),
      workflows: byId(c.workflows),
      tools: {},
      memory: this.memory,
      spans: c.spans,
    });
    return this.runtime;
  }

  async restart({ killed = false } = {}): Promise<void> {
    if (killed) this.memory.storage.close();
    await this.#end();
    this.database = openDatabase(this.#file);
    this.#open();
  }

  async stop(): Promise<void> {
    await this.#end();
    rmSync(join(this.#file, '..'), { recursive: true, force: true });
  }

  rows<Row = Record<string, unknown>>(sql: string, ...args: string[]): Row[] {
    return this.database.execute<Row>({ sql, args }).rows;
  }

  async #end(): Promise<void> {
    await this.runtime.shutdown();
    this.memory.storage.close();
    this.database.close();
  }

  #open(): void {
    const storage = createAgentStorage({ db: this.database, id: 'test-store' });
    this.memory = createMemory({
      storage,
      options: {
        lastMessages: 20,
        observationalMemory: {
          model: () => (this.observer ? this.endpoint(this.observer) : 'none'),
          observation: {
            attachments: false,
            messageTokens: 30_000,
            blockFactor: 1.5,
            bufferWhileIdle: true,
            instruction: 'Keep file names.',
            ...this.#memoryOptions,
          },
          reflection: { observationTokens: this.#reflectAbove },
        },
      },
    });
    this.start();
  }
}

/** Reads a stream to its end as the chat service does: one event at a time, each handled before the next. */
export async function read(
  stream: RunStream | { fullStream?: ReadableStream<StreamEvent> },
  handle: (event: StreamEvent) => unknown = () => {},
): Promise<StreamEvent[]> {
  const events: StreamEvent[] = [];
  if (!stream.fullStream) throw new Error('No stream');
  for await (const event of stream.fullStream) {
    events.push(event);
    await handle(event);
  }
  return events;
}

/** The events that readers look at, short enough to compare at a glance; a sub-agent's stand behind ">". */
export function outline(events: StreamEvent[]): string[] {
  const told: string[] = [];
  let previous = '';
  for (const event of events) {
    const nested = event.type === 'tool-output';
    const { type, payload } = nested ? (event.payload.output as StreamEvent) : event;
    if (/^(start|step-start|step-finish|reasoning-delta)$/.test(type)) continue;
    const head = `${nested ? '> ' : ''}${type.replace('text-delta', 'text')}`;
    if (type === 'text-delta' && head === previous) told.push(`${told.pop()}${payload.text}`);
    else told.push([head, payload.toolName ?? payload.text].filter(Boolean).join(' '));
    previous = head;
  }
  return told;
}

/** Waits until `test` holds. */
export async function until(test: () => boolean, what: string): Promise<void> {
  for (const deadline = performance.now() + 120_000; !test(); ) {
    if (performance.now() > deadline) throw new Error(`Waited in vain until ${what}`);
    await new Promise((done) => setTimeout(done, 5));
  }
}
