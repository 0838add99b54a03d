const tails = new Map<string, Promise<unknown>>();

/**
 * Runs the tasks of one key one after the other, in the order of the calls; other keys do not wait.
 * A failed task does not keep the next one from starting. Not re-entrant: a task that waits for its own key waits for ever.
 */
export function withKeyedLock<Result>(key: string, task: () => Promise<Result> | Result): Promise<Result> {
  const before = tails.get(key) ?? Promise.resolve();
  const result = before.then(task, task);
  const tail = result.then(forget, forget);
  tails.set(key, tail);
  return result;

  function forget(): void {
    if (tails.get(key) === tail) tails.delete(key);
  }
}
