import { setTimeout as pause } from 'node:timers/promises';
import { streamModelStep } from '../model/client';
import { liveRuns } from '../run/registry';
import type { MemoryPlace } from '../run/state';
import type { AgentStorage, MessageRow, ObservationRow } from '../storage/storage';
import type { MemoryOptions, ModelEndpoint } from '../types';
import { marksAfterReflection, withMark } from './marks';
import { readMessage } from './messages';
import { estimateTokens } from './tokens';

const PAGE = 200;
const LONGEST_CALL_MS = 2 * 60_000;
/** How long a run waits for an observer at work. After that it goes on with less, and takes up the notes when they are there. */
const LONGEST_WAIT_MS = 20_000;
/** After the first failure; each further one doubles it. */
const PAUSE_AFTER_FAILURE_MS = 60_000;
const LONGEST_PAUSE_MS = 60 * 60_000;
/** Short faults of the gateway are sat out; the pauses after a failure take care of the long ones. */
const PATIENCE_MS = 5_000;
/** Tool results repeat what is on disk; their beginning tells the observer what happened. */
const LONGEST_VALUE = 2_000;

const OBSERVE = `You keep the notes of a long conversation between a user and an AI agent. Later the agent reads your notes in place of the messages. Write down, in the language of the conversation and as short list items, what it must still know: what the user wants and decided, what was done with which result, file names and ids exactly as written, and what is still open. Leave out small talk. Answer with the new notes only; never repeat earlier ones.`;

const REFLECT = `These are the notes of a long conversation between a user and an AI agent. Rewrite them to at most a third of their length: join what belongs together, drop what has been settled or overtaken, and keep decisions, open tasks, file names and ids exactly. Answer with the rewritten notes only.`;

interface Job {
  done: Promise<void>;
  since: number;
}

/**
 * Condenses a thread's older messages into observations, in the background and one job a thread. What it finds waits in
 * a buffer until `activate` puts it in the place of the messages.
 */
export class Observer {
  readonly #storage: AgentStorage;
  readonly #options: MemoryOptions;
  readonly #jobs = new Map<string, Job>();
  readonly #failures = new Map<string, { times: number; at: number }>();

  constructor(storage: AgentStorage, options: MemoryOptions) {
    this.#storage = storage;
    this.#options = options;
  }

  /** Undefined without a model that can be called. */
  endpoint(): ModelEndpoint | undefined {
    const model = this.#options.observationalMemory.model();
    return typeof model === 'object' && model.url ? model : undefined;
  }

  /** Observes the messages from one time up to another (exclusive) that no observation stands for yet. */
  condense(thread: MemoryPlace, from: string, before: string): void {
    this.#work(thread, async (endpoint) => {
      const observed = this.#observedUpTo(thread);
      let after = justBefore(from);
      if (observed > after) after = observed;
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

  /** Resolves when nothing is condensed any more in the thread, or when a run has waited long enough for that. */
  async settled(thread: MemoryPlace): Promise<void> {
    const job = this.#jobs.get(thread.threadId);
    const left = job ? job.since + LONGEST_WAIT_MS - performance.now() : 0;
    if (job && left > 0) await Promise.race([job.done, pause(left, undefined, { ref: false })]);
  }

  /** Lets the buffered observations take the place of their messages. Undefined when there are none. */
  activate(thread: MemoryPlace): ObservationRow | undefined {
    return this.#storage.changeObservations(thread, this.#config, (row) => {
      if (!row.bufferedObservations || !row.bufferedUpTo) return undefined;
      return withMark({
        ...row,
        activeObservations: join(row.activeObservations, row.bufferedObservations),
        condensedUpTo: row.bufferedUpTo,
        bufferedObservations: null,
        bufferedUpTo: null,
      });
    });
  }

  /** The same for observations that were condensed again; answers the tokens they had before, too. */
  activateReflection(thread: MemoryPlace): { row: ObservationRow; tokensBefore: number } | undefined {
    let tokensBefore = 0;
    const row = this.#storage.changeObservations(thread, this.#config, (row) => {
      if (!row.bufferedReflection) return undefined;
      tokensBefore = estimateTokens(row.activeObservations);
      const reflected = row.reflectedLength ?? 0;
      const activeObservations = row.bufferedReflection + row.activeObservations.slice(reflected);
      const grown = activeObservations.length - row.activeObservations.length;
      return {
        ...row,
        activeObservations,
        marks: marksAfterReflection(row, reflected, grown),
        bufferedReflection: null,
        reflectedLength: null,
        lastReflectionAt: new Date().toISOString(),
      };
    });
    return row && { row, tokensBefore };
  }

  /** One job a thread, and none in the pause after a failure. */
  #work({ threadId }: MemoryPlace, work: (endpoint: ModelEndpoint) => Promise<void>): void {
    const endpoint = this.endpoint();
    if (!endpoint || this.#jobs.has(threadId) || this.#pauses(threadId)) return;
    const done = work(endpoint)
      .then(() => void this.#failures.delete(threadId))
      .catch((error) => {
        if (liveRuns(this.#storage).closing.signal.aborted) return;
        const times = (this.#failures.get(threadId)?.times ?? 0) + 1;
        this.#failures.set(threadId, { times, at: performance.now() });
        console.warn(`[agents] Thread ${threadId} could not be condensed:`, error);
      })
      .finally(() => this.#jobs.delete(threadId));
    this.#jobs.set(threadId, { done, since: performance.now() });
  }

  #pauses(threadId: string): boolean {
    const failure = this.#failures.get(threadId);
    if (!failure) return false;
    const length = Math.min(PAUSE_AFTER_FAILURE_MS * 2 ** (failure.times - 1), LONGEST_PAUSE_MS);
    return performance.now() - failure.at < length;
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
    const { closing } = liveRuns(this.#storage);
    let notes = '';
    const parts = streamModelStep({
      endpoint,
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: user },
      ],
      signal: AbortSignal.any([closing.signal, AbortSignal.timeout(LONGEST_CALL_MS)]),
      patienceMs: PATIENCE_MS,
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
    ({ name, args, phase }) =>
      `[tool ${name} ${JSON.stringify(args).slice(0, LONGEST_VALUE)} → ${(phase.at === 'end' ? phase.output : 'interrupted').slice(0, LONGEST_VALUE)}]`,
  );
  return [`${role}: ${text}`, ...tools].join('\n');
}

/** Messages of a thread are a millisecond apart at least. */
function justBefore(time: string): string {
  return time && new Date(Date.parse(time) - 1).toISOString();
}

function join(earlier: string, later: string): string {
  return [earlier, later].filter(Boolean).join('\n\n');
}
