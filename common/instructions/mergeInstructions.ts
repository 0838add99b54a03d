import { diff3Merge } from 'node-diff3';

/** What the user has made of an agent's instructions, and the built-in text from which it was made. */
export interface OwnInstructions {
  text: string;
  /** Missing in copies of earlier versions, which hold as they are. */
  base?: string;
}

/**
 * An agent's built-in text as it is now, or for one run, with the user's changes in it. Where both have changed the same
 * lines, the user's stay.
 */
export function mergeInstructions(own: OwnInstructions | undefined, builtIn: string): string {
  if (!own) return builtIn;
  if (own.base === undefined) return own.text;
  const [mine, base, theirs] = [own.text, own.base, builtIn].map((text) => text.split('\n')) as [
    string[],
    string[],
    string[],
  ];
  return diff3Merge(mine, base, theirs)
    .flatMap(({ ok, conflict }) => ok ?? settle(conflict.a, conflict.o, conflict.b))
    .join('\n');
}

/**
 * Who has only added lines before or behind the others has nothing against a change of those: a line at the very end would
 * else bring back all that a run leaves out.
 */
function settle(mine: string[], base: string[], theirs: string[]): string[] {
  const isSame = (lines: string[]) => lines.every((line, at) => line === base[at]);
  const added = mine.length - base.length;
  if (added < 0) return mine;
  if (isSame(mine.slice(0, base.length))) return [...theirs, ...mine.slice(base.length)];
  if (isSame(mine.slice(added))) return [...mine.slice(0, added), ...theirs];
  return mine;
}
