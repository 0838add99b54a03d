/** What an error says; for one without words, and for anything else that was thrown, the fallback. */
export function messageOf(error: unknown, fallback = String(error)): string {
  return (error instanceof Error && error.message) || fallback;
}

/** Whether the work comes to a good end, for callers who need no more than that. */
export function succeeds(work: Promise<unknown>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  );
}
