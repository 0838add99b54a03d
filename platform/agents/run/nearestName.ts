/** Of some names the one that a model has most likely meant; nothing when none is like it. */
export function nearestName(meant: string, names: Iterable<string>): string | undefined {
  const wanted = pairsOf(meant);
  let nearest: string | undefined;
  let most = 0.45;
  for (const name of names) {
    const pairs = pairsOf(name);
    const shared = wanted.filter((pair) => pairs.includes(pair)).length;
    const likeness = (2 * shared) / (wanted.length + pairs.length);
    if (likeness > most) [nearest, most] = [name, likeness];
  }
  return nearest;
}

/** Each letter with the one after it: words that stand in another order, or behind a prefix, share most of theirs. */
function pairsOf(name: string): string[] {
  const letters = name.toLowerCase().replace(/[^a-z0-9]/g, '');
  return Array.from({ length: Math.max(0, letters.length - 1) }, (_, at) => letters.slice(at, at + 2));
}
