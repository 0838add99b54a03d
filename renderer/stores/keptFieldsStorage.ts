import type { PersistStorage, StorageValue } from 'zustand/middleware';
import { tryParseJson } from '../../common/json';

const WRITE_DELAY_MS = 150;

/**
 * Keeps a store's fields in local storage. A store calls this at each of its changes, and the project list
 * alone can be a megabyte: so it writes only when a kept field changed, and once for many changes in a row.
 */
export function keptFieldsStorage<Kept extends object>(
  toStored: (kept: Kept) => Kept = (kept) => kept,
): PersistStorage<Kept> {
  let last: StorageValue<Kept> | undefined;
  let waiting: { timer: ReturnType<typeof setTimeout>; write: () => void } | undefined;

  function flush() {
    if (!waiting) return;
    const { timer, write } = waiting;
    clearTimeout(timer);
    waiting = undefined;
    try {
      write();
    } catch (error) {
      // A full storage costs the next start its first impression, nothing else.
      console.warn('[stores] Local storage does not take the state:', error);
    }
  }
  globalThis.addEventListener?.('pagehide', flush);

  return {
    getItem(name) {
      // What was read needs no writing: another window may have put newer values there since.
      last = tryParseJson(localStorage.getItem(name) ?? '') as StorageValue<Kept> | undefined;
      return last ?? null;
    },
    setItem(name, value) {
      const { state, version } = value;
      if (last?.state && last.version === version && isSame(last.state, state)) return;
      last = value;
      const write = () => localStorage.setItem(name, JSON.stringify({ state: toStored(state), version }));
      if (waiting) clearTimeout(waiting.timer);
      waiting = { timer: setTimeout(flush, WRITE_DELAY_MS), write };
    },
    removeItem: (name) => localStorage.removeItem(name),
  };
}

function isSame(a: object, b: object): boolean {
  return Object.entries(b).every(([name, value]) => Object.is(value, (a as Record<string, unknown>)[name]));
}
