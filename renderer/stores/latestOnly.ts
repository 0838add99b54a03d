/**
 * For requests that overlap: only the last one counts, whichever answers first. Each call of the returned function
 * begins a request, and answers how to ask whether it is still the last.
 */
export function latestOnly(): () => () => boolean {
  let last = 0;
  return () => {
    last += 1;
    const own = last;
    return () => own === last;
  };
}
