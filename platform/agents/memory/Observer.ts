import { setTimeout as pause } from 'node:timers/promises';
import { streamModelStep } from '../model/client';
import { GatewayError } from '../model/errors';
import type { MemoryPlace } from '../state';
import type { AgentStorage, MessageRow, ObservationRow } from '../storage/storage';
import type { MemoryOptions } from '../types/memory';
import type { ModelEndpoint } from '../types/models';
import type { AnswerEnd } from '../types/runs';
import { marksAfterReflection, withMark } from './marks';
import { readMessage } from './messages';
import { shorten } from './shorten';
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
/** In tokens. Tool results repeat what is on disk; a part of them tells the observer what happened. */
const LONGEST_VALUE = 500;
/** Models refuse a request that is too long, and the thread would never be condensed. */
const LONGEST_TEXT = 20_000;

const OBSERVE = `You keep the notes of a long conversation between a user and an AI agent. Later the agent reads your notes in place of the messages. Write down, in the language of the conversation and as short list items, what it must still know: what the user wants and decided, what was done with which result, file names and ids exactly as written, and what is still open. Leave out small talk. Answer with the new notes only; never repeat earlier ones.`;

const REFLECT = `These are the notes of a long conversation between a user and an AI agent. Rewrite them to at most a third of their length: join what belongs together, drop what has been settled or overtaken, and keep decisions, open tasks, file names and ids exactly. Answer with the rewritten notes only.`;

interface Job {
  model: string;
  done: Promise<void>;
  since: number;
}

interface Failures {
  times: number;
  last: number;
}

/**
 * Condenses a thread's older messages into observations, in the background and one job a thread. What it finds waits in
 * a buffer until `activate` puts it in the place of the messages.
 */
export class Observer {
  readonly #storage: AgentStorage;
  readonly #options: MemoryOptions;
  /** Aborted at the end of the runtime. */
  readonly #closing: () => AbortSignal;
  readonly #jobs = new Map<string, Job>();
  /** Since the last success, by model: a dead one fails every thread. By thread when only what is said there is refused. */
  readonly #failures = new Map<string, Failures>();
  /** Models that failed or let a run wait in vain. No run waits for them before they have answered in time again. */
  readonly #unreliable = new Set<string>();

  constructor(storage: AgentStorage, options: MemoryOptions, closing: () => AbortSignal) {
    this.#storage = storage;
    this.#options = options;
    this.#closing = closing;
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
  async settled({ threadId }: MemoryPlace): Promise<void> {
    const job = this.#jobs.get(threadId);
    if (!job || this.#unreliable.has(job.model)) return;
    const left = Math.max(0, job.since + LONGEST_WAIT_MS - performance.now());
    await Promise.race([job.done, pause(left, undefined, { ref: false })]);
    if (this.#jobs.get(threadId) === job) this.#unreliable.add(job.model);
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
    if (!endpoint || this.#jobs.has(threadId)) return;
    const model = nameOf(endpoint);
    if (this.#pauses(model) || this.#pauses(threadId)) return;
    const closing = this.#closing();
    const since = performance.now();
    const done = work(endpoint)
      .then(() => {
        this.#failures.delete(model);
        this.#failures.delete(threadId);
      })
      .catch((error) => {
        if (closing.aborted) return;
        if (isAboutTheText(error)) {
          this.#failed(threadId, since);
        } else {
          this.#failed(model, since);
          this.#unreliable.add(model);
        }
        console.warn(`[agents] Thread ${threadId} could not be condensed:`, error);
      })
      .finally(() => this.#jobs.delete(threadId));
    this.#jobs.set(threadId, { model, done, since });
  }

  /** Jobs that were at work side by side meet the same fault, which counts once. */
  #failed(name: string, since: number): void {
    const { times, last } = this.#failures.get(name) ?? { times: 0, last: 0 };
    if (since >= last) this.#failures.set(name, { times: times + 1, last: performance.now() });
  }

  #pauses(name: string): boolean {
    const failures = this.#failures.get(name);
    if (!failures) return false;
    const length = Math.min(PAUSE_AFTER_FAILURE_MS * 2 ** (failures.times - 1), LONGEST_PAUSE_MS);
    return performance.now() - failures.last < length;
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
    const asked = performance.now();
    let notes = '';
    const parts = streamModelStep({
      endpoint,
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: user },
      ],
      signal: AbortSignal.any([this.#closing(), AbortSignal.timeout(LONGEST_CALL_MS)]),
      patienceMs: PATIENCE_MS,
    });
    for await (const part of parts) {
      if (part.type === 'text') notes += part.text;
      if (part.type === 'text-taken-back') notes = '';
      // Notes that break off would take the place of messages that they do not stand for.
      if (part.type === 'finish' && part.end !== 'whole') throw new UnusableNotes(part.end);
    }
    if (notes.trim() === '') throw new UnusableNotes('empty');
    if (performance.now() - asked < LONGEST_WAIT_MS) this.#unreliable.delete(nameOf(endpoint));
    return notes.trim();
  }

  /** The options as plain data, for the memory viewer; the model is looked up at every use. */
  readonly #config = () => JSON.stringify(this.#options);
}

/** With another key it may do what it refused before. */
function nameOf({ id, url, apiKey }: ModelEndpoint): string {
  return [url, id, apiKey].join(' ');
}

class UnusableNotes extends Error {
  constructor(end: AnswerEnd) {
    super(`The notes of the observer model are ${end}.`);
  }
}

/** The model is well, but refuses what is said in this thread, or its length. */
function isAboutTheText(error: unknown): boolean {
  if (error instanceof UnusableNotes) return true;
  return error instanceof GatewayError && [400, 413, 422].includes(error.status ?? 0);
}

function describe(row: MessageRow): string {
  const { role, text, calls = [] } = readMessage(row);
  const tools = calls.map(
    ({ name, args, phase }) =>
      `[tool ${name} ${shorten(JSON.stringify(args), LONGEST_VALUE)} → ${shorten(phase.at === 'end' ? phase.output : 'interrupted', LONGEST_VALUE)}]`,
  );
  return [`${role}: ${shorten(text, LONGEST_TEXT)}`, ...tools].join('\n');
}

/** Messages of a thread are a millisecond apart at least. */
function justBefore(time: string): string {
  return time && new Date(Date.parse(time) - 1).toISOString();
}

function join(earlier: string, later: string): string {
  return [earlier, later].filter(Boolean).join('\n\n');
}
