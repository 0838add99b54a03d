const LONGEST = 60;

/**
 * The length to order where a service refuses the wished one: of the numbers that stand by themselves in the refusal, the
 * next one above the wish. The wish itself where there is none.
 */
export function chooseSeconds(wish = 0, refusal = ''): number {
  // These seconds are none of a film.
  if (/retry|try again|wait|重试|稍后/i.test(refusal)) return wish;
  // "5/10/15", "4-8" and "10s" hold some; "1080p", "v1.5" and "seedance-1-0" none.
  const pieces = refusal.match(/[\w.-]+/g) ?? [];
  const numbers = pieces.flatMap((piece) => {
    const [, ...found] = /^(\d+)(?:-(\d+))?(?:s|secs?|seconds)?\.?$/i.exec(piece) ?? [];
    return found.filter(Boolean).map(Number);
  });
  const [next = wish] = numbers
    .filter((number) => number > wish && number <= LONGEST)
    .sort((one, other) => one - other);
  return next;
}
