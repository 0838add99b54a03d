/** A line that a benchmark prints. */
export interface Figure {
  name: string;
  value: string;
  aim: string;
}

export function median(times: readonly number[]): number {
  return times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0;
}

/** The longest time between two turns of the event loop while the work is under way. */
export async function watchStandstills(
  work: () => Promise<unknown>,
): Promise<{ longest: number; whole: number }> {
  let longest = 0;
  let isOver = false;
  const begun = performance.now();
  let last = begun;
  const turn = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (!isOver) setImmediate(turn);
  };
  setImmediate(turn);
  await work();
  isOver = true;
  turn();
  return { longest, whole: performance.now() - begun };
}
