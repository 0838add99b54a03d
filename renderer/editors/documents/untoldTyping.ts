/** A pause in the typing. */
const QUIET_MS = 100;
/** Who types without a pause is heard all the same. */
const LONGEST_MS = 500;

interface Waiting {
  since: number;
  timer: ReturnType<typeof setTimeout>;
}

// A long text takes longer to be written than a key press may take: an editor tells of typing at its next pause.
const untold = new Map<() => void, Waiting>();

/** Calls `tell` once the typing pauses. Whoever needs the text earlier calls `hearTyping`. */
export function tellSoon(tell: () => void): void {
  const { since = Date.now(), timer } = untold.get(tell) ?? {};
  clearTimeout(timer);
  const wait = Math.min(QUIET_MS, since + LONGEST_MS - Date.now());
  untold.set(tell, { since, timer: setTimeout(() => hear(tell), wait) });
}

/** Lets every editor tell at once what was typed last. */
export function hearTyping(): void {
  for (const tell of [...untold.keys()]) hear(tell);
}

function hear(tell: () => void): void {
  clearTimeout(untold.get(tell)?.timer);
  if (untold.delete(tell)) tell();
}
