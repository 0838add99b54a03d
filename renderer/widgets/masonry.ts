/** Width over height. A picture takes the frame that comes closest to its own. */
export const ASPECT_BUCKET_RATIOS = {
  wide: 16 / 9,
  landscape: 4 / 3,
  square: 1,
  portrait: 3 / 4,
  tall: 9 / 16,
} as const;
export type AspectBucket = keyof typeof ASPECT_BUCKET_RATIOS;

export const MASONRY_GAP = 8;
/** As many columns as fit at this width share the room; most pictures take two of them. */
const MIN_COLUMN_WIDTH = 160;

export function classifyAspectBucket(width: number | undefined, height: number | undefined): AspectBucket {
  if (!width || !height) return 'square';
  const ratio = width / height;
  if (ratio >= 1.55) return 'wide';
  if (ratio >= 1.2) return 'landscape';
  if (ratio >= 0.9) return 'square';
  return ratio >= 0.7 ? 'portrait' : 'tall';
}

export function bucketSpan(bucket: AspectBucket): number {
  return bucket === 'tall' ? 1 : 2;
}

export function heightForWidth(width: number, bucket: AspectBucket): number {
  return width / ASPECT_BUCKET_RATIOS[bucket];
}

/** The first of `span` neighbouring columns over which an item comes to lie highest up. */
export function pickMasonryColumn(heights: readonly number[], span: number): number {
  const tops = heights.slice(0, heights.length - span + 1).map((_, column) => topOver(heights, column, span));
  return Math.max(0, tops.indexOf(Math.min(...tops)));
}

function topOver(heights: readonly number[], column: number, span: number): number {
  return Math.max(...heights.slice(column, column + span));
}

export interface MasonryCell<Item> {
  item: Item;
  left: number;
  top: number;
  width: number;
  height: number;
  ratioBucket: AspectBucket;
}

/** Places each item in the first gap it fits, in list order and without overlap. Pixels relative to the container. */
export function layoutMasonry<Item>(
  items: readonly Item[],
  bucketOf: (item: Item) => AspectBucket,
  containerWidth: number,
): { items: MasonryCell<Item>[]; totalHeight: number } {
  const columns = Math.max(1, Math.floor((containerWidth + MASONRY_GAP) / (MIN_COLUMN_WIDTH + MASONRY_GAP)));
  const step = (containerWidth + MASONRY_GAP) / columns;
  const heights = new Array<number>(columns).fill(0);
  const cells = items.map((item) => {
    const ratioBucket = bucketOf(item);
    const span = Math.min(bucketSpan(ratioBucket), columns);
    const column = pickMasonryColumn(heights, span);
    const top = topOver(heights, column, span);
    const width = step * span - MASONRY_GAP;
    const height = heightForWidth(width, ratioBucket);
    heights.fill(top + height + MASONRY_GAP, column, column + span);
    return { item, left: step * column, top, width, height, ratioBucket };
  });
  return { items: cells, totalHeight: Math.max(0, Math.max(...heights) - MASONRY_GAP) };
}
