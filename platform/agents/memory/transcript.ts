import type { RunEntry, RunState } from '../state';
import { shorten } from './shorten';
import { estimateTokens } from './tokens';

// How the prompt of a run becomes shorter: notes take the place of messages, or these are shortened and left out.

const NOTES_HEADING = 'Notes on the earlier part of this conversation:';

export function notesEntry(notes: string): RunEntry {
  return { role: 'system', kind: 'observations', text: `${NOTES_HEADING}\n\n${notes}` };
}

export function replaceNotes(state: RunState, notes: string): void {
  const present = state.transcript.findIndex((entry) => entry.kind === 'observations');
  const first = state.transcript.findIndex((entry) => entry.role !== 'system');
  const place = present >= 0 ? present : Math.max(first, 0);
  state.transcript.splice(place, present >= 0 ? 1 : 0, notesEntry(notes));
}

/** Only what could be dropped counts: condensing again and again would not make a long request shorter. */
export function pendingTokens(state: RunState): number {
  return tokensIn(droppable(state));
}

/** Results are counted as long as the run sends them: they may be stored shortened. */
export function tokensIn(entries: RunEntry[]): number {
  return estimateTokens(JSON.stringify(entries));
}

/** The stored messages but for the one that the run answers and its newest step, which stay whatever happens. */
export function droppable(state: RunState): RunEntry[] {
  const newest = newestStored(state);
  return state.transcript.filter(
    (entry) => entry.at !== undefined && entry.kind !== 'request' && entry !== newest,
  );
}

export function newestStored({ transcript }: RunState): RunEntry | undefined {
  return transcript.findLast((entry) => entry.at !== undefined);
}

/** What the user says next is often about the long text just before it. */
export function shortenMessages(state: RunState, room: number): void {
  const long = new Set(droppable(state));
  state.transcript = state.transcript.map((entry) =>
    long.has(entry) ? { ...entry, text: shorten(entry.text, room) } : entry,
  );
}

/** Takes the oldest messages out of the prompt until it is shorter by so many tokens. */
export function dropOldest(state: RunState, excess: number): void {
  let upTo: string | undefined;
  for (const entry of droppable(state)) {
    if (excess <= 0) break;
    excess -= tokensIn([entry]);
    upTo = entry.at;
  }
  if (upTo) dropMessages(state, upTo);
}

/** Takes the messages up to a time out of the prompt, with the feedback between them, and answers them. */
export function dropMessages(state: RunState, upTo: string): RunEntry[] {
  const dropped = droppable(state).filter(({ at = '' }) => at <= upTo);
  const last = state.transcript.indexOf(dropped.at(-1) as RunEntry);
  state.transcript = state.transcript.filter(
    (entry, place) => !dropped.includes(entry) && !(place < last && entry.kind === 'feedback'),
  );
  return dropped;
}

/** The least that is left of a text that must get shorter. */
const SHORTEST = 500;

/** Makes a prompt shorter by so many tokens, as far as the answers to earlier calls allow it. The oldest go first. */
export function shortenResults({ transcript }: RunState, excess: number): void {
  let left = excess;
  const earlier = transcript.filter(({ calls }) => calls).slice(0, -1);
  for (const { phase } of earlier.flatMap(({ calls = [] }) => calls)) {
    if (left <= 0) return;
    if (phase.at !== 'end') continue;
    const tokens = estimateTokens(phase.output);
    if (tokens <= SHORTEST) continue;
    phase.output = shorten(phase.output, SHORTEST);
    left -= tokens - SHORTEST;
  }
}

/**
 * The same when that is not enough: what is remembered nowhere makes way, the oldest first, then the longest texts lose
 * their middle. The request stays, with what is told along.
 */
export function makeShorter(state: RunState, excess: number): void {
  const { transcript } = state;
  const request = transcript.findIndex((entry) => entry.kind === 'request');
  const newest = transcript.findLast((entry) => entry.calls);
  const end = newest ? transcript.indexOf(newest) : transcript.length;
  const isKept = (entry: RunEntry, at: number) =>
    entry.role === 'system' || at === request || at === request - 1 || at >= end;
  let left = excess;
  state.transcript = transcript.filter((entry, at) => {
    if (left <= 0 || isKept(entry, at)) return true;
    left -= tokensIn([entry]);
    return false;
  });
  while (left > 0) {
    const [longest] = textsOf(state.transcript).sort((one, other) => other.tokens - one.tokens);
    if (!longest || longest.tokens <= SHORTEST) return;
    const room = Math.max(SHORTEST, longest.tokens - left);
    longest.shorten(room);
    left -= longest.tokens - room;
  }
}

/** All that agents and tools have said, and earlier messages of the user. */
function textsOf(transcript: RunEntry[]): { tokens: number; shorten(room: number): void }[] {
  return transcript.flatMap((entry, at) => {
    if (entry.role === 'system' || entry.kind === 'request') return [];
    const own = {
      tokens: estimateTokens(entry.text),
      shorten: (room: number) => {
        transcript[at] = { ...entry, text: shorten(entry.text, room) };
      },
    };
    const results = (entry.calls ?? []).flatMap(({ phase }) => {
      if (phase.at !== 'end') return [];
      const shortenOutput = (room: number) => {
        phase.output = shorten(phase.output, room);
      };
      return { tokens: estimateTokens(phase.output), shorten: shortenOutput };
    });
    return [own, ...results];
  });
}
