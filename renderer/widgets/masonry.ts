/** Width over height. A picture takes the frame that comes closest to its own. */
export const ASPECT_BUCKET_RATIOS = {
  wide: 16 / 9,
  landscape: 4 / 3,
  square: 1,
  portrait: 3 / 4,
  tall: 9 / 16,
} as const;
export type AspectBucket = keyof typeof ASPECT_BUCKET_RATIOS;

const GAP = 8;
/** As many columns as fit at this width share the room. */
const MIN_COLUMN_WIDTH = 328;

export function classifyAspectBucket(width: number | undefined, height: number | undefined): AspectBucket {
  if (!width || !height) return 'square';
  const ratio = width / height;
  if (ratio >= 1.55) return 'wide';
  if (ratio >= 1.2) return 'landscape';
  if (ratio >= 0.9) return 'square';
  return ratio >= 0.7 ? 'portrait' : 'tall';
}

export interface MasonryCell<Item> {
  item: Item;
  left: number;
  top: number;
  width: number;
  height: number;
}

/**
 * A wall of pictures without holes: the next one goes to the shortest column. Two upright ones share a column side by
 * side, and the odd one of a page takes all of it, cropped. Each page is laid for itself, so that nothing moves when
 * more come. Pixels relative to the wall.
 */
export function layoutMasonry<Item>(
  pages: readonly (readonly Item[])[],
  bucketOf: (item: Item) => AspectBucket,
  wallWidth: number,
  minColumnWidth = MIN_COLUMN_WIDTH,
): { cells: MasonryCell<Item>[]; totalHeight: number } {
  const columns = Math.max(1, Math.floor((wallWidth + GAP) / (minColumnWidth + GAP)));
  const step = (wallWidth + GAP) / columns;
  const heights = new Array<number>(columns).fill(0);
  const cells = pages
    .flatMap((page) => pairUpright(page, (item) => bucketOf(item) === 'tall'))
    .flatMap(([first, second]) => {
      const top = Math.min(...heights);
      const column = heights.indexOf(top);
      const left = step * column;
      const isPair = second !== undefined;
      const width = isPair ? step / 2 - GAP : step - GAP;
      const ratio = ASPECT_BUCKET_RATIOS[bucketOf(first)];
      const height = width / (isPair ? ratio : Math.max(ratio, ASPECT_BUCKET_RATIOS.portrait));
      heights[column] = top + height + GAP;
      const cell = { item: first, left, top, width, height };
      return isPair ? [cell, { ...cell, item: second, left: left + step / 2 }] : [cell];
    });
  return { cells, totalHeight: Math.max(0, Math.max(...heights) - GAP) };
}

/** Brings the next upright picture forward to the one before it. */
function pairUpright<Item>(page: readonly Item[], isUpright: (item: Item) => boolean): [Item, Item?][] {
  const pairs: [Item, Item?][] = [];
  let waiting: [Item, Item?] | undefined;
  for (const item of page) {
    if (waiting && isUpright(item)) {
      waiting[1] = item;
      waiting = undefined;
      continue;
    }
    const own: [Item, Item?] = [item];
    if (isUpright(item)) waiting = own;
    pairs.push(own);
  }
  return pairs;
}
