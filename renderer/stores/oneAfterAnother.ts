/**
 * Runs a reading one at a time. Whoever asks while it is under way gets the one after it, which all of them share: so
 * nothing is read more often than its source answers, and nobody is given what was read before his asking.
 */
export function oneAfterAnother(read: () => Promise<void>): () => Promise<void> {
  let current: Promise<void> = Promise.resolve();
  let next: Promise<void> | undefined;
  return () => {
    next ??= current.then(() => {
      next = undefined;
      current = read();
      return current;
    });
    return next;
  };
}
