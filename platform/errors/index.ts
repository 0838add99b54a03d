/** What an error says; for one without words, and for anything else that was thrown, the fallback. */
export function messageOf(error: unknown, fallback = String(error)): string {
  return (error instanceof Error && error.message) || fallback;
}

export function asError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}
