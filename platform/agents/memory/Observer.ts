import { streamModelStep } from '../model/client';
import type { MemoryPlace } from '../run/state';
import type { AgentStorage, MessageRow, ObservationRow } from '../storage/storage';
import type { MemoryOptions, ModelEndpoint } from '../types';
import { readMessage } from './messages';
import { estimateTokens } from './tokens';

const PAGE = 200;
const LONGEST_CALL_MS = 5 * 60_000;
const PAUSE_AFTER_FAILURE_MS = 60_000;
/** Tool results repeat what is on disk; their beginning tells the observer what happened. */
const LONGEST_VALUE = 2_000;

const OBSERVE = `You keep the notes of a long conversation between a user and an AI agent. Later the agent reads your notes in place of the messages. Write down, in the language of the conversation and as short list items, what it must still know: what the user wants and decided, what was done with which result, file names and ids exactly as written, and what is still open. Leave out small talk. Answer with the new notes only; never repeat earlier ones.`;

const REFLECT = `These are the notes of a long conversation between a user and an AI agent. Rewrite them to at most a third of their length: join what belongs together, drop what has been settled or overtaken, and keep decisions, open tasks, file names and ids exactly. Answer with the rewritten notes only.`;

/**
 * Condenses a thread's older messages into observations, in the background and one job a thread. What it finds waits in
 * a buffer until `activate` puts it in the place of the messages.
 */
export class Observer {
  readonly #storage: AgentStorage;
  readonly #options: MemoryOptions;
  readonly #jobs = new Map<string, Promise<void>>();
  readonly #failures = new Map<string, number>();

  constructor(storage: AgentStorage, options: MemoryOptions) {
    this.#storage = storage;
    this.#options = options;
  }

  /** Undefined without a model that can be called. */
  endpoint(): ModelEndpoint | undefined {
    const model = this.#options.observationalMemory.model();
    return typeof model === 'object' && model.url ? model : undefined;
  }

  /** Observes the messages between two times (both exclusive) that no observation stands for yet. Never rejects. */
  condense(thread: MemoryPlace, before: string, notBefore = ''): Promise<void> {
    return this.#job(thread, async (endpoint) => {
      const observed = this.#observedUpTo(thread);
      let after = observed > notBefore ? observed : notBefore;
      for (;;) {
        const chunk = this.#nextChunk(thread, after, before);
        const last = chunk.at(-1);
        if (!last) break;
        const notes = await this.#ask(endpoint, [
          `${OBSERVE}\n\n${this.#options.observationalMemory.observation.instruction}`,
          `Notes so far:\n${this.#allNotes(thread) || '(none)'}\n\nNew messages:\n${chunk.map(describe).join('\n\n')}`,
        ]);
        this.#buffer(thread, chunk, last.createdAt, notes);
        after = last.createdAt;
      }
      await this.#reflect(thread, endpoint);
    });
  }

  /** Lets the buffered observations take the place of their messages. Undefined when there are none. */
  activate(thread: MemoryPlace): ObservationRow | undefined {
    return this.#storage.changeObservations(thread, this.#config, (row) => {
      if (!row.bufferedObservations || !row.bufferedUpTo) return undefined;
      return {
        ...row,
        activeObservations: join(row.activeObservations, row.bufferedObservations),
        condensedUpTo: row.bufferedUpTo,
        bufferedObservations: null,
        bufferedUpTo: null,
      };
    });
  }

  /** The same for observations that were condensed again; answers the tokens they had before, too. */
  activateReflection(thread: MemoryPlace): { row: ObservationRow; tokensBefore: number } | undefined {
    let tokensBefore = 0;
    const row = this.#storage.changeObservations(thread, this.#config, (row) => {
      if (!row.bufferedReflection) return undefined;
      tokensBefore = estimateTokens(row.activeObservations);
      const newer = row.activeObservations.slice(row.reflectedLength ?? 0).trim();
      return {
        ...row,
        activeObservations: join(row.bufferedReflection, newer),
        bufferedReflection: null,
        reflectedLength: null,
        lastReflectionAt: new Date().toISOString(),
      };
    });
    return row && { row, tokensBefore };
  }

  #job(thread: MemoryPlace, work: (endpoint: ModelEndpoint) => Promise<void>): Promise<void> {
    const { threadId } = thread;
    const running = this.#jobs.get(threadId);
    if (running) return running;
    const endpoint = this.endpoint();
    const failedAt = this.#failures.get(threadId) ?? Number.NEGATIVE_INFINITY;
    if (!endpoint || performance.now() - failedAt < PAUSE_AFTER_FAILURE_MS) return Promise.resolve();
    const job = work(endpoint)
      .then(() => void this.#failures.delete(threadId))
      .catch((error) => {
        if (this.#storage.runs.closing.signal.aborted) return;
        this.#failures.set(threadId, performance.now());
        console.warn(`[agents] Thread ${threadId} could not be condensed:`, error);
      })
      .finally(() => this.#jobs.delete(threadId));
    this.#jobs.set(threadId, job);
    return job;
  }

  #observedUpTo(thread: MemoryPlace): string {
    const row = this.#storage.observations(thread.threadId);
    return row?.bufferedUpTo ?? row?.condensedUpTo ?? '';
  }

  #allNotes(thread: MemoryPlace): string {
    const row = this.#storage.observations(thread.threadId);
    return row ? join(row.activeObservations, row.bufferedObservations ?? '') : '';
  }

  /** As many messages as the observer takes at once. */
  #nextChunk(thread: MemoryPlace, after: string, before: string): MessageRow[] {
    const { messageTokens, blockFactor } = this.#options.observationalMemory.observation;
    const chunk: MessageRow[] = [];
    let tokens = 0;
    const page = { from: 'oldest', limit: PAGE } as const;
    for (const row of this.#storage.messagesBetween(thread.threadId, after, before, page)) {
      tokens += estimateTokens(describe(row));
      if (chunk.length > 0 && tokens > messageTokens * blockFactor) break;
      chunk.push(row);
    }
    return chunk;
  }

  #buffer(thread: MemoryPlace, chunk: MessageRow[], upTo: string, notes: string): void {
    const tokens = chunk.reduce((sum, row) => sum + estimateTokens(row.content), 0);
    this.#storage.changeObservations(thread, this.#config, (row) => {
      // Deleted while the observer was writing: what it says about the messages must go as well.
      if (!this.#storage.hasMessage(thread.threadId, upTo)) return undefined;
      return {
        ...row,
        bufferedObservations: join(row.bufferedObservations ?? '', notes),
        bufferedUpTo: upTo,
        totalTokensObserved: row.totalTokensObserved + tokens,
        lastObservedAt: new Date().toISOString(),
      };
    });
  }

  async #reflect(thread: MemoryPlace, endpoint: ModelEndpoint): Promise<void> {
    const row = this.#storage.observations(thread.threadId);
    if (!row || row.bufferedReflection) return;
    const notes = row.activeObservations;
    if (estimateTokens(notes) <= this.#options.observationalMemory.reflection.observationTokens) return;
    const shorter = await this.#ask(endpoint, [REFLECT, notes]);
    this.#storage.changeObservations(thread, this.#config, (now) =>
      now.activeObservations.startsWith(notes)
        ? { ...now, bufferedReflection: shorter, reflectedLength: notes.length }
        : undefined,
    );
  }

  async #ask(endpoint: ModelEndpoint, [system, user]: [string, string]): Promise<string> {
    const { closing } = this.#storage.runs;
    let notes = '';
    const parts = streamModelStep({
      endpoint,
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: user },
      ],
      signal: AbortSignal.any([closing.signal, AbortSignal.timeout(LONGEST_CALL_MS)]),
    });
    for await (const part of parts) {
      if (part.type === 'text') notes += part.text;
    }
    if (notes.trim() === '') throw new Error('The observer model answered nothing.');
    return notes.trim();
  }

  /** The options as plain data, for the memory viewer; the model is looked up at every use. */
  readonly #config = () => JSON.stringify(this.#options);
}

function describe(row: MessageRow): string {
  const { role, text, calls = [] } = readMessage(row);
  const tools = calls.map(
    (call) =>
      `[tool ${call.name} ${JSON.stringify(call.args).slice(0, LONGEST_VALUE)} → ${(call.output ?? 'interrupted').slice(0, LONGEST_VALUE)}]`,
  );
  return [`${role}: ${text}`, ...tools].join('\n');
}

function join(earlier: string, later: string): string {
  return [earlier, later].filter(Boolean).join('\n\n');
}
