import { messageOf } from '../../../common/errors';
import type { MemoryStore } from './useMemoryStore';

/** A part of the store: it sees and changes the whole. */
export type MemorySlice<Part> = (
  set: (change: Partial<MemoryStore> | ((state: MemoryStore) => Partial<MemoryStore>)) => void,
  get: () => MemoryStore,
) => Part;

/** Writes down why something failed, and answers it in words for the screen. */
export function tellFailure(error: unknown, fallback: string): string {
  const reason = messageOf(error, fallback);
  console.error('[useMemoryStore]', fallback, reason);
  return reason;
}
