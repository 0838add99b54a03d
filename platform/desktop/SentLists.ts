/** What a list holds: records that the page has, as their places in the list of the event before, or a new one. */
export type ListPart = [from: number, to: number] | { item: unknown };

/** Shorter lists are not worth the trouble. */
const LONG = 100;

/**
 * What a page has of the long lists that one kind of event brings again and again. Of thousands of records a few are new
 * each time: only those travel. A record counts as known when it is the same object and frozen.
 */
export class SentLists {
  private readonly lists = new Map<string, readonly unknown[]>();

  /** The payload without its long lists, and how the page puts them together; nothing when it has none. */
  shorten(channel: string, payload: unknown): [rest: object, lists: Record<string, ListPart[]>] | undefined {
    if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return undefined;
    const entries = Object.entries(payload);
    const long = entries.filter(([, value]) => isLongList(value)) as [string, unknown[]][];
    if (long.length === 0) return undefined;
    const lists = long.map(([field, list]) => [field, this.partsOf(`${channel} ${field}`, list)] as const);
    return [Object.fromEntries(entries.filter(([, value]) => !isLongList(value))), Object.fromEntries(lists)];
  }

  private partsOf(name: string, list: readonly unknown[]): ListPart[] {
    const places = new Map(this.lists.get(name)?.map((item, place) => [item, place]));
    this.lists.set(name, list);
    const parts: ListPart[] = [];
    let run: [from: number, to: number] | undefined;
    for (const item of list) {
      const place = places.get(item);
      if (run && place === run[1]) {
        run[1]++;
        continue;
      }
      run = place === undefined ? undefined : [place, place + 1];
      parts.push(run ?? { item });
    }
    return parts;
  }
}

function isLongList(value: unknown): boolean {
  return Array.isArray(value) && value.length >= LONG && value.every(Object.isFrozen);
}
