import type { EntryCall } from '../model/wire';
import type { Call, RunEntry } from '../state';
import type { Picture } from '../types/tools';

/** Beside the calls, not in them: these are stored. */
const shown = new WeakMap<EntryCall, readonly Picture[]>();

/** Letters of base64 in one request: services refuse more than some thirty megabytes. */
const MOST_DATA = 20_000_000;

export function keepPictures(call: Call, pictures: readonly Picture[]): void {
  if (pictures.length > 0) shown.set(call, pictures);
}

/** Those that the model is shown with these messages. Too many go by halves, so that most requests begin as the one before. */
export function picturesIn(entries: readonly RunEntry[]): ReadonlyMap<EntryCall, readonly Picture[]> {
  const calls = entries.flatMap(({ calls = [] }) => calls.filter((call) => shown.has(call)));
  const sizeOf = (call: EntryCall) => (shown.get(call) ?? []).reduce((sum, { data }) => sum + data.length, 0);
  let size = calls.reduce((sum, call) => sum + sizeOf(call), 0);
  const limit = size > MOST_DATA ? MOST_DATA / 2 : MOST_DATA;
  while (size > limit && calls.length > 0) {
    const oldest = calls.shift()!;
    size -= sizeOf(oldest);
    shown.delete(oldest);
  }
  return new Map(calls.map((call) => [call, shown.get(call) ?? []]));
}
