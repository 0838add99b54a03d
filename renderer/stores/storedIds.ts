import { tryParseJson } from '../../common/json';
/** A list of ids in local storage; empty when there is none, or none that can be read. */
export function readStoredIds(name: string): string[] {
  const ids = tryParseJson(localStorage.getItem(name) ?? '');
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
}

export function storeIds(name: string, ids: readonly string[]): void {
  try {
    localStorage.setItem(name, JSON.stringify(ids));
  } catch {
    // A full storage costs the choice at the next start, nothing else.
  }
}
