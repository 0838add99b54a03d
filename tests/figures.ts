/** A line that a benchmark prints. */
export interface Figure {
  name: string;
  value: string;
  aim: string;
}

export function median(times: readonly number[]): number {
  return times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0;
}
