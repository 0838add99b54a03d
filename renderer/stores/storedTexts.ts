import { tryParseJson } from '../../common/json';

/** A list of ids in local storage; empty when there is none, or none that can be read. */
export function readStoredIds(name: string): string[] {
  const ids = tryParseJson(localStorage.getItem(name) ?? '');
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
}

export function storeIds(name: string, ids: readonly string[]): void {
  storeText(name, JSON.stringify(ids));
}

export function storeText(name: string, text: string): void {
  try {
    localStorage.setItem(name, text);
  } catch {
    // A full storage costs the choice at the next start, nothing else.
  }
}
