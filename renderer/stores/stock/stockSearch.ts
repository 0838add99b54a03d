// What the search panels for stock pictures, films and GIFs have in common.

/** Results asked for at once. */
export const STOCK_PAGE_SIZE = 30;
/** Pixels from the end of the list at which the next page is asked for. */
export const STOCK_LOAD_MORE_DISTANCE = 220;
/** Tiles with a caption. */
export const STOCK_GRID = {
  leastWidth: 180,
  gap: 8,
  pictureRatio: 3 / 4,
  belowPicture: 30,
  spareRows: 3,
} as const;

/** Services repeat results on the next page: a known one keeps its place and takes the newer data. */
export function mergeStockResults<Item extends { id: string | number }>(
  known: readonly Item[],
  page: readonly Item[],
): Item[] {
  return [...new Map([...known, ...page].map((item) => [item.id, item])).values()];
}

/** The ending under which a GIF, or the film that is offered in its place, is kept. */
export function giphyFileExtension(downloadUrl: string): '.gif' | '.mp4' | '.webp' {
  const path = URL.canParse(downloadUrl) ? new URL(downloadUrl).pathname : '';
  return (['.mp4', '.webp'] as const).find((extension) => path.endsWith(extension)) ?? '.gif';
}
