import { shorten } from '../run/forModel';
import { liveRuns } from '../run/registry';
import type { MemoryPlace, RunEntry, RunState } from '../run/state';
import type { Turn } from '../run/turn';
import type { AgentStorage, MessageRow } from '../storage/storage';
import type { MemoryOptions, MemoryThread } from '../types';
import { notesBefore } from './marks';
import { readMessage, writeMessage } from './messages';
import { Observer } from './Observer';
import { estimateTokens } from './tokens';

const END_OF_TIME = '~';
const PAGE = 50;
const OBSERVATIONS_HEADING = 'Notes on the earlier part of this conversation:';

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

  constructor(storage: AgentStorage, options: MemoryOptions) {
    this.storage = storage;
    this.#options = options;
    this.#observer = new Observer(storage, options);
  }

  async listThreads(f: { resourceId: string }): Promise<MemoryThread[]> {
    return this.storage.listThreads(f.resourceId);
  }

  /** Deletes the thread with its messages and observations. */
  async deleteThread(threadId: string): Promise<void> {
    this.storage.deleteThread(threadId);
  }

  /**
   * Forgets what was remembered at `from` (an ISO time) and later, in the thread and in those of its sub-agents, with the
   * notes that rest on it. Aborted runs of the thread have written their last by then; others must be ended before.
   */
  async forget(threadId: string, from: string): Promise<void> {
    const ending = [...liveRuns(this.storage).working].filter(
      (run) => run.threadId === threadId && run.signal.aborted,
    );
    await Promise.all(ending.map(({ done }) => done));
    const time = new Date(from).toISOString();
    const threads = [threadId, ...this.storage.threadsBelow(threadId)];
    this.storage.deleteMessagesFrom(threads, time, (row) => notesBefore(row, time));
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
    return notes ? [observationsEntry(notes), ...messages] : messages;
  }

  /** Stores a message or a step, or brings a stored one up to date. A run goes on when that fails. */
  remember(thread: MemoryPlace | undefined, entry: RunEntry): void {
    if (!thread || !(entry.text || entry.calls)) return;
    try {
      const content = writeMessage(entry);
      if (entry.at) this.storage.updateMessage({ threadId: thread.threadId, createdAt: entry.at, content });
      else entry.at = this.storage.addMessage({ ...thread, role: entry.role, content });
    } catch (error) {
      console.error(`[agents] A message of thread ${thread.threadId} was not stored:`, error);
    }
  }

  /** Before a model step: lets observations take the place of messages when the thread has grown too long. */
  async makeRoom({ state, scope, emit }: Turn): Promise<void> {
    const { thread } = state;
    if (!thread) return;
    const { budget, limit } = this.#limits();
    if (pendingTokens(state) >= budget) this.#takeUpNotes(state, thread, emit);
    if (pendingTokens(state) >= budget) {
      // What the prompt has lost already needs no notes: after an outage that could be thousands of messages.
      const oldest = state.transcript.find((entry) => isDroppable(state, entry))?.at ?? '';
      this.#observer.condense(thread, oldest, newestStored(state)?.at ?? END_OF_TIME);
      if (pendingTokens(state) >= limit) {
        await scope.wait(this.#observer.settled(thread));
        this.#takeUpNotes(state, thread, emit);
      }
    }
    const hasNotes = state.transcript.some((entry) => entry.kind === 'observations');
    const reflection = hasNotes && this.#observer.activateReflection(thread);
    if (reflection) {
      replaceObservations(state, reflection.row.activeObservations);
      emit('data-om-activation', {
        operationType: 'reflection',
        messagesActivated: 0,
        tokensActivated: reflection.tokensBefore,
        observationTokens: estimateTokens(reflection.row.activeObservations),
        activatedAt: new Date().toISOString(),
      });
    }
    // Without an observer that works, long messages are shortened, and the oldest left out.
    if (pendingTokens(state) > limit) shortenMessages(state, limit / 4);
    while (pendingTokens(state) > limit) {
      const oldest = state.transcript.find((entry) => isDroppable(state, entry))?.at;
      if (!oldest) break;
      dropMessages(state, oldest);
    }
  }

  /** Also takes up what another run on the thread has activated: its observations stand for this run's messages too. */
  #takeUpNotes(state: RunState, thread: MemoryPlace, emit: Turn['emit']): void {
    const row = this.#observer.activate(thread) ?? this.storage.observations(thread.threadId);
    if (!row?.activeObservations) return;
    const dropped = dropMessages(state, row.condensedUpTo);
    replaceObservations(state, row.activeObservations);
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

  #limits(): { budget: number; limit: number } {
    const { messageTokens, blockFactor } = this.#options.observationalMemory.observation;
    return { budget: messageTokens, limit: messageTokens * blockFactor };
  }

  /** The uncondensed messages that fit into a prompt, oldest first. */
  #recent(threadId: string): MessageRow[] {
    const after = this.storage.observations(threadId)?.condensedUpTo ?? '';
    const { limit } = this.#limits();
    const observed = this.#observer.endpoint() !== undefined;
    const rows: MessageRow[] = [];
    let tokens = 0;
    for (let before = END_OF_TIME; ; before = rows.at(-1)?.createdAt ?? '') {
      const page = this.storage.messagesBetween(threadId, after, before, { from: 'newest', limit: PAGE });
      for (const row of page) {
        tokens += estimateTokens(row.content);
        if (rows.length > 0 && tokens > limit) return rows.reverse();
        rows.push(row);
        if (!observed && rows.length >= this.#options.lastMessages && row.role === 'user')
          return rows.reverse();
      }
      if (page.length === 0) return rows.reverse();
    }
  }
}

function observationsEntry(notes: string): RunEntry {
  return { role: 'system', kind: 'observations', text: `${OBSERVATIONS_HEADING}\n\n${notes}` };
}

function replaceObservations(state: RunState, notes: string): void {
  const present = state.transcript.findIndex((entry) => entry.kind === 'observations');
  const first = state.transcript.findIndex((entry) => entry.role !== 'system');
  const place = present >= 0 ? present : Math.max(first, 0);
  state.transcript.splice(place, present >= 0 ? 1 : 0, observationsEntry(notes));
}

/** Only what could be dropped counts: condensing again and again would not make a long request shorter. */
function pendingTokens(state: RunState): number {
  return tokensIn(state.transcript.filter((entry) => isDroppable(state, entry)));
}

/** Results are counted as long as the run sends them: they may be stored shortened. */
function tokensIn(entries: RunEntry[]): number {
  return estimateTokens(JSON.stringify(entries));
}

/** The message that the run answers and its newest step stay whatever happens. */
function isDroppable(state: RunState, entry: RunEntry): boolean {
  return entry.at !== undefined && entry.kind !== 'request' && entry !== newestStored(state);
}

function newestStored(state: RunState): RunEntry | undefined {
  return state.transcript.findLast((entry) => entry.at !== undefined);
}

/** What the user says next is often about the long text just before it. */
function shortenMessages(state: RunState, room: number): void {
  state.transcript = state.transcript.map((entry) =>
    isDroppable(state, entry) ? { ...entry, text: shorten(entry.text, room) } : entry,
  );
}

/** Takes the messages up to a time out of the prompt, with the feedback between them, and answers them. */
function dropMessages(state: RunState, upTo: string): RunEntry[] {
  const dropped = state.transcript.filter((entry) => isDroppable(state, entry) && (entry.at ?? '') <= upTo);
  const last = state.transcript.indexOf(dropped.at(-1) as RunEntry);
  state.transcript = state.transcript.filter(
    (entry, place) => !dropped.includes(entry) && !(place < last && entry.kind === 'feedback'),
  );
  return dropped;
}
