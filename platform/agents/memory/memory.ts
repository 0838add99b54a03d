import type { RunRegistry } from '../RunRegistry';
import type { MemoryPlace, RunEntry, RunState } from '../state';
import type { AgentStorage, Forgotten, MessageRow } from '../storage/storage';
import type { MemoryOptions, MemoryThread } from '../types/memory';
import { notesBefore } from './marks';
import { readMessage, withShorterText, writeMessage } from './messages';
import { Observer } from './Observer';
import { estimateTokens } from './tokens';
import {
  dropMessages,
  dropOldest,
  droppable,
  newestStored,
  notesEntry,
  pendingTokens,
  replaceNotes,
  shortenMessages,
  tokensIn,
} from './transcript';

const END_OF_TIME = '~';
const PAGE = 50;
/** How much more than the least is recalled before the oldest messages drop out, all at once. */
const SLACK = 1.5;

/** Where the prompts of a thread begin. It stays for many turns: services reuse what begins as it did the last time. */
interface Beginning {
  at: string;
  /** Only a part of the first message fits. */
  isShortened: boolean;
}

/** In tokens: messages that grow beyond `limit` are brought down to `budget`. */
interface Limits {
  budget: number;
  limit: number;
}

/** The part of a run that its memory works on. */
interface RunWithMemory {
  state: RunState;
  scope: {
    signal: AbortSignal;
    /** The result of `work`, or a rejection as soon as the run is aborted. */
    wait<T>(work: Promise<T>): Promise<T>;
  };
  emit(type: string, payload: Record<string, unknown>): void;
}

export function createMemory(c: { storage: AgentStorage; options: MemoryOptions }): Memory {
  return new Memory(c.storage, c.options);
}

/**
 * Threads of messages that agents remember. Messages that grow too many are condensed into observations, which take
 * their place in the prompt; the messages themselves stay stored.
 */
export class Memory {
  readonly storage: AgentStorage;
  readonly #options: MemoryOptions;
  readonly #observer: Observer;
  /** By thread. */
  readonly #beginnings = new Map<string, Beginning>();
  #runs: RunRegistry | undefined;

  constructor(storage: AgentStorage, options: MemoryOptions) {
    this.storage = storage;
    this.#options = options;
    this.#observer = new Observer(storage, options, () => this.runs.closing.signal);
  }

  /** What is going on in the runtime that the memory serves. */
  get runs(): RunRegistry {
    if (!this.#runs) throw new Error('Agents can run only after a runtime was made over their memory.');
    return this.#runs;
  }

  /** Puts the memory into the service of a runtime. One that it served before ends, as at the end of its process. */
  serve(runs: RunRegistry): void {
    void this.#runs?.end();
    this.#runs = runs;
  }

  async listThreads(f: { resourceId: string }): Promise<MemoryThread[]> {
    return this.storage.listThreads(f.resourceId);
  }

  /** Deletes the thread with its messages and observations. */
  async deleteThread(threadId: string): Promise<void> {
    this.storage.deleteThread(threadId);
    this.#beginnings.delete(threadId);
  }

  /**
   * Forgets messages, with the notes that rest on them; where wanted, also in the threads of its sub-agents. Aborted runs
   * of the thread have written their last by then; others must be ended before.
   */
  async forget(threadId: string, what: Forgotten, { withSubAgents = false } = {}): Promise<void> {
    const ending = [...(this.#runs?.working ?? [])].filter(
      (run) => run.threadId === threadId && run.signal.aborted,
    );
    await Promise.all(ending.map(({ done }) => done));
    const toTime = (time: string) => new Date(time).toISOString();
    const times = { from: toTime(what.from), ...(what.before && { before: toTime(what.before) }) };
    const threads = withSubAgents ? [threadId, ...this.storage.threadsBelow(threadId)] : [threadId];
    this.storage.deleteMessages(threads, { ...what, ...times }, notesBefore);
  }

  engine() {
    return {
      /** Tokens of the messages that are not condensed yet and go into the thread's next prompt. */
      status: async (t: { threadId: string; resourceId: string }): Promise<{ pendingTokens: number }> => ({
        pendingTokens: this.#recent(t.threadId).reduce((sum, row) => sum + estimateTokens(row.content), 0),
      }),
      countString: estimateTokens,
    };
  }

  // For runs

  /** What a prompt begins with: the observations, then the messages they do not stand for. */
  recall(threadId: string): RunEntry[] {
    const notes = this.storage.observations(threadId)?.activeObservations;
    const messages = this.#recent(threadId).map(readMessage);
    return notes ? [notesEntry(notes), ...messages] : messages;
  }

  /**
   * For a turn that is begun again: its question is there once, and what was only said in answer to it is forgotten. The
   * calls stay known, or they would be made twice.
   */
  reopen({ threadId, turnId }: MemoryPlace): void {
    const rows = turnId ? this.storage.messagesOfTurn(threadId, turnId) : [];
    if (!turnId || rows.length === 0) return;
    const [newest] = this.storage.messagesBetween(threadId, '', END_OF_TIME, { from: 'newest', limit: 1 });
    // Behind what was said since, the question is asked anew.
    const isNewest = newest?.turnId === turnId;
    for (const row of rows) {
      const isKept = row.role === 'user' ? isNewest : readMessage(row).calls;
      if (isKept) continue;
      const { createdAt: from } = row;
      const before = new Date(Date.parse(from) + 1).toISOString();
      this.storage.deleteMessages([threadId], { from, before }, notesBefore);
    }
  }

  /** Stores a message or a step, or brings a stored one up to date. A run goes on when that fails. */
  remember(thread: MemoryPlace | undefined, entry: RunEntry): void {
    if (!thread || !(entry.text || entry.calls)) return;
    try {
      const content = writeMessage(entry);
      if (entry.at && !entry.isUnstored) {
        this.storage.updateMessage({ threadId: thread.threadId, createdAt: entry.at, content });
      } else {
        entry.at = this.storage.addMessage({ ...thread, role: entry.role, content });
        entry.isUnstored = undefined;
      }
    } catch (error) {
      if (!entry.at) {
        entry.at = new Date().toISOString();
        entry.isUnstored = true;
      }
      console.error(`[agents] A message of thread ${thread.threadId} was not stored:`, error);
    }
  }

  /**
   * Before a model step: lets observations take the place of messages when the thread has grown too long. `most` are the
   * tokens that they may have where the model takes less than usual.
   */
  async makeRoom(run: RunWithMemory, most?: number): Promise<void> {
    const { state, scope } = run;
    if (!state.thread) return;
    const limits = this.#limits(most);
    try {
      await this.#makeRoomWithNotes(run, state.thread, limits);
    } catch (error) {
      scope.signal.throwIfAborted();
      console.error(`[agents] The notes on thread ${state.thread.threadId} could not be taken up:`, error);
    }
    // Without an observer that works, long messages are shortened, and the oldest left out.
    const { budget, limit } = limits;
    if (pendingTokens(state) > limit) shortenMessages(state, limit / 4);
    if (pendingTokens(state) <= limit) return;
    dropOldest(state, pendingTokens(state) - budget);
    const at = droppable(state)[0]?.at;
    if (at) this.#beginnings.set(state.thread.threadId, { at, isShortened: false });
  }

  async #makeRoomWithNotes(
    { state, scope, emit }: RunWithMemory,
    thread: MemoryPlace,
    { budget, limit }: Limits,
  ): Promise<void> {
    if (pendingTokens(state) >= budget) this.#takeUpNotes(state, thread, emit);
    if (pendingTokens(state) >= budget) {
      // What the prompt has lost already needs no notes: after an outage that could be thousands of messages.
      const oldest = droppable(state)[0]?.at ?? '';
      this.#observer.condense(thread, oldest, newestStored(state)?.at ?? END_OF_TIME);
      if (pendingTokens(state) >= limit) {
        await scope.wait(this.#observer.settled(thread));
        this.#takeUpNotes(state, thread, emit);
      }
    }
    const hasNotes = state.transcript.some((entry) => entry.kind === 'observations');
    const reflection = hasNotes && this.#observer.activateReflection(thread);
    if (reflection) {
      replaceNotes(state, reflection.row.activeObservations);
      emit('data-om-activation', {
        operationType: 'reflection',
        messagesActivated: 0,
        tokensActivated: reflection.tokensBefore,
        observationTokens: estimateTokens(reflection.row.activeObservations),
        activatedAt: new Date().toISOString(),
      });
    }
  }

  /** Also takes up what another run on the thread has activated: its observations stand for this run's messages too. */
  #takeUpNotes(state: RunState, thread: MemoryPlace, emit: RunWithMemory['emit']): void {
    const row = this.#observer.activate(thread) ?? this.storage.observations(thread.threadId);
    if (!row?.activeObservations) return;
    const dropped = dropMessages(state, row.condensedUpTo);
    replaceNotes(state, row.activeObservations);
    if (dropped.length === 0) return;
    emit('data-om-activation', {
      operationType: 'observation',
      messagesActivated: dropped.length,
      tokensActivated: tokensIn(dropped),
      observationTokens: estimateTokens(row.activeObservations),
      activatedAt: new Date().toISOString(),
    });
  }

  /** After a run: condenses a long thread ahead of time. Nothing changes for readers before the next `makeRoom`. */
  idle(state: RunState): void {
    try {
      this.#condenseAhead(state);
    } catch (error) {
      console.warn('[agents] An idle thread was not condensed:', error);
    }
  }

  #condenseAhead({ thread, ownHistory }: RunState): void {
    const { observation } = this.#options.observationalMemory;
    if (!thread || ownHistory || !observation.bufferWhileIdle || !this.#observer.endpoint()) return;
    const seen = this.storage.observations(thread.threadId)?.bufferedUpTo ?? '';
    const rows = this.#recent(thread.threadId).filter((row) => row.createdAt > seen);
    let tokens = 0;
    let before: string | undefined;
    // The newest messages stay word for word: "yes, do that" needs what it answers.
    for (const row of rows.reverse()) {
      tokens += estimateTokens(row.content);
      if (before === undefined || tokens <= observation.messageTokens / 10) before = row.createdAt;
    }
    const oldest = rows.at(-1)?.createdAt;
    if (oldest && before && tokens >= observation.messageTokens / 2) {
      this.#observer.condense(thread, oldest, before);
    }
  }

  #limits(most = Number.POSITIVE_INFINITY): Limits {
    const { messageTokens, blockFactor } = this.#options.observationalMemory.observation;
    const limit = Math.max(0, Math.min(messageTokens * blockFactor, most));
    return { budget: limit / blockFactor, limit };
  }

  /** The uncondensed messages that fit into a prompt, oldest first. */
  #recent(threadId: string): MessageRow[] {
    const { budget, limit } = this.#limits();
    const least = this.#observer.endpoint() ? Number.POSITIVE_INFINITY : this.#options.lastMessages;
    const known = this.#newest(threadId, limit, least * SLACK, this.#beginnings.get(threadId));
    if (known.isAll) return known.rows;
    const { rows, isShortened } = this.#newest(threadId, budget, least);
    this.#beginnings.set(threadId, { at: rows[0]?.createdAt ?? '', isShortened });
    return rows;
  }

  /** So many tokens of them, or messages and those up to the question before them; `isAll` when none is left out. */
  #newest(threadId: string, room: number, most: number, beginning?: Beginning) {
    const after = this.storage.observations(threadId)?.condensedUpTo ?? '';
    const part = this.#limits().limit / 4;
    const rows: MessageRow[] = [];
    const answer = (isAll: boolean, isShortened = false) => ({ rows: rows.reverse(), isAll, isShortened });
    let left = room;
    for (let before = END_OF_TIME; ; before = rows.at(-1)?.createdAt ?? '') {
      const page = this.storage.messagesBetween(threadId, after, before, { from: 'newest', limit: PAGE });
      for (const whole of page) {
        if (beginning && whole.createdAt < beginning.at) return answer(true);
        const isPart = beginning?.isShortened && whole.createdAt === beginning.at;
        const row = isPart ? withShorterText(whole, part) : whole;
        const tokens = estimateTokens(row.content);
        if (tokens > left) {
          // What was said since may be about this very text, so a long one does not vanish as a whole.
          const isShortened = rows.length === 0 || left > part;
          if (isShortened) rows.push(withShorterText(whole, part));
          return answer(false, isShortened);
        }
        left -= tokens;
        rows.push(row);
        if (rows.length >= most && row.role === 'user') return answer(false);
      }
      if (page.length === 0) return answer(true);
    }
  }
}
