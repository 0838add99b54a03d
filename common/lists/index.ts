/** In the order in which their keys come up. */
export function groupBy<Key, Item>(items: readonly Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const known = groups.get(key);
    if (known) known.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

const PIECE = 100;

/** As `Promise.all` with `map`, piece by piece: to begin with thousands of files at once would hold up all else. */
export async function mapInPieces<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (let at = 0; at < items.length; at += PIECE) {
    results.push(...(await Promise.all(items.slice(at, at + PIECE).map(work))));
  }
  return results;
}
