/**
 * The zone of the computer as it is now. Node.js keeps the one with which it began; a change of `TZ` makes it look again,
 * and so does its removal. Whoever sets `TZ` himself means it.
 */
export function readTimeZone(): string {
  if (process.env.TZ === undefined) {
    process.env.TZ = 'UTC';
    delete process.env.TZ;
  }
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
