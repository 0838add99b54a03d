export interface OrderOfMaking {
  /** Each id behind those of its makers. */
  ids: string[];
  /**
   * Where nodes are made from each other in a circle, one has to begin: the makers that do not count for it, by its id.
   * Else each would be out of date as soon as the next is made, for ever.
   */
  closing: ReadonlyMap<string, ReadonlySet<string>>;
}

/** Chains may be thousands of nodes long: too many for calls within calls. */
export function orderOfMaking(
  nodes: Iterable<string>,
  makersOf: (id: string) => readonly string[],
): OrderOfMaking {
  const ids: string[] = [];
  const closing = new Map<string, Set<string>>();
  /** Whether a node that was met is still on the way to its makers. */
  const isOpen = new Map<string, boolean>();
  const enter = (id: string) => {
    isOpen.set(id, true);
    return { id, makers: makersOf(id).values() };
  };
  for (const start of nodes) {
    const path = isOpen.has(start) ? [] : [enter(start)];
    for (let last = path.at(-1); last; last = path.at(-1)) {
      const { id, makers } = last;
      const { value: maker, done } = makers.next();
      if (done) {
        isOpen.set(id, false);
        ids.push(id);
        path.pop();
      } else if (isOpen.get(maker)) closing.set(id, (closing.get(id) ?? new Set()).add(maker));
      else if (!isOpen.has(maker)) path.push(enter(maker));
    }
  }
  return { ids, closing };
}
