import { isPlainObject, isSame } from '../../json';

type Fields = Record<string, unknown>;

/**
 * `mine` where it differs from `base`, else `theirs`. Objects are merged key by key, lists of things with ids by
 * id, anything else as a whole. A value in which nothing of theirs is new stays the same object.
 */
export function mergeValues(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(theirs, base) || isSame(theirs, mine)) return mine;
  if (isSame(mine, base)) return theirs;
  if (isPlainObject(mine) && isPlainObject(theirs))
    return mergeFields(isPlainObject(base) ? base : {}, mine, theirs);
  if (!Array.isArray(mine) || !Array.isArray(theirs)) return mine;
  const before = Array.isArray(base) ? base : [];
  const idKey = idKeyOf([...before, ...mine, ...theirs]);
  return idKey ? mergeLists<Fields>(before, mine, theirs, (item) => String(item[idKey]), mergeValues) : mine;
}

export function mergeFields(base: Fields, mine: Fields, theirs: Fields): Fields {
  const merged: Fields = { ...mine };
  for (const key of new Set([...Object.keys(mine), ...Object.keys(theirs)])) {
    merged[key] = mergeValues(base[key], mine[key], theirs[key]);
    if (merged[key] === undefined) delete merged[key];
  }
  const isMine = Object.keys(mine).every((key) => merged[key] === mine[key]);
  return isMine && Object.keys(merged).every((key) => key in mine) ? mine : merged;
}

/** By what the things in a list are told apart: shots and segments by id, a cast by character, columns by key. */
function idKeyOf(items: unknown[]): string | undefined {
  return ['id', 'characterId', 'key'].find((key) =>
    items.every((item) => isPlainObject(item) && typeof item[key] === 'string'),
  );
}

/**
 * Merges two lists that come from one. `merge` decides about a thing that both have; one that only mine has stays
 * when it is new or was changed here, one that only theirs has when it is new.
 */
export function mergeLists<Item>(
  base: readonly Item[],
  mine: readonly Item[],
  theirs: readonly Item[],
  idOf: (item: Item) => string,
  merge: (base: Item | undefined, mine: Item, theirs: Item) => unknown,
  isEdited: (base: Item, mine: Item) => boolean = (before, now) => !isSame(before, now),
): Item[] {
  const index = (items: readonly Item[]) => new Map(items.map((item) => [idOf(item), item]));
  const [before, here, there] = [index(base), index(mine), index(theirs)];
  return mergeOrder([...before.keys()], [...here.keys()], [...there.keys()]).flatMap((id) => {
    const [old, own, other] = [before.get(id), here.get(id), there.get(id)];
    if (own !== undefined && other !== undefined) return [merge(old, own, other) as Item];
    if (own !== undefined) return old === undefined || isEdited(old, own) ? [own] : [];
    return other !== undefined && old === undefined ? [other] : [];
  });
}

/** Their order, unless mine was changed here; what the other side alone has follows whatever it followed there. */
function mergeOrder(base: string[], mine: string[], theirs: string[]): string[] {
  const [before, here] = [new Set(base), new Set(mine)];
  const isReordered = !isSame(
    base.filter((id) => here.has(id)),
    mine.filter((id) => before.has(id)),
  );
  const [leading, other] = isReordered ? [mine, theirs] : [theirs, mine];
  const known = new Set(leading);
  const followers = new Map<string | undefined, string[]>();
  let anchor: string | undefined;
  for (const id of other) {
    if (known.has(id)) anchor = id;
    else followers.set(anchor, [...(followers.get(anchor) ?? []), id]);
  }
  const after = (id: string | undefined) => followers.get(id) ?? [];
  return [...after(undefined), ...leading.flatMap((id) => [id, ...after(id)])];
}
