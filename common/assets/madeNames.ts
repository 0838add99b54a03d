/**
 * How the program itself names media: after their node, their moment, the pieces they are made of, or their place in the
 * sound library. What a newer one has replaced is "older-".
 */
const MADE = /^(?:node-|older-|\d{13}-[0-9a-f]{8}-|batch_|__tl-|sfx-)/;

/** Whether a file is called as the program calls what it makes. */
export function isMadeName(name: string): boolean {
  return MADE.test(name);
}

/** For a file that a user brings from another project, so that nobody takes it for something made in this one. */
export function toOwnName(name: string): string {
  return isMadeName(name) ? `own-${name}` : name;
}
