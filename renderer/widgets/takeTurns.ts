/**
 * Answers a function that lets only so many jobs run side by side. Of the others the newest comes first: who scrolls
 * through a long list waits for what is in sight now.
 */
export function takeTurns(atOnce: number): <Value>(work: () => Promise<Value>) => Promise<Value> {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (work) => {
    if (running >= atOnce) await new Promise<void>((begin) => waiting.push(begin));
    running += 1;
    try {
      return await work();
    } finally {
      running -= 1;
      waiting.pop()?.();
    }
  };
}
