/** Tiles of one width that share the room, each with a picture and something below it. In pixels. */
export interface GridShape {
  leastWidth: number;
  gap: number;
  /** Height over width. */
  pictureRatio: number;
  belowPicture: number;
  /** Rows kept ready above and below the visible ones. */
  spareRows: number;
}

interface View {
  scrollTop: number;
  viewportHeight: number;
}

/** Which items to lay out, `from` up to but not with `to`, and where each one goes. */
export function layoutVirtualGrid(shape: GridShape, view: View & { width: number; itemCount: number }) {
  const { leastWidth, gap, spareRows } = shape;
  const width = Math.max(view.width, leastWidth);
  const columns = Math.max(1, Math.floor((width + gap) / (leastWidth + gap)));
  const tileWidth = Math.floor((width - gap * (columns - 1)) / columns);
  const rowHeight = Math.ceil(tileWidth * shape.pictureRatio) + shape.belowPicture + gap;
  const rowCount = Math.ceil(view.itemCount / columns);
  const rows = visibleRows(view, rowHeight, rowCount, spareRows);
  return {
    columns,
    tileWidth,
    rowHeight,
    totalHeight: Math.max(0, rowCount * rowHeight - gap),
    from: rows.from * columns,
    to: Math.min(view.itemCount, rows.to * columns),
    placeOf: (index: number) => ({
      top: Math.floor(index / columns) * rowHeight,
      left: (index % columns) * (tileWidth + gap),
    }),
  };
}

export interface ListShape {
  headerHeight: number;
  rowHeight: number;
  spareRows: number;
}

export function layoutVirtualList(shape: ListShape, view: View & { itemCount: number }) {
  const { headerHeight, rowHeight, spareRows } = shape;
  const scrollTop = Math.max(0, view.scrollTop - headerHeight);
  return {
    ...visibleRows({ ...view, scrollTop }, rowHeight, view.itemCount, spareRows),
    totalHeight: view.itemCount * rowHeight,
  };
}

function visibleRows(
  { scrollTop, viewportHeight }: View,
  rowHeight: number,
  rowCount: number,
  spare: number,
) {
  const to = Math.min(rowCount, Math.ceil((scrollTop + viewportHeight) / rowHeight) + spare);
  // A list that has just become shorter is still scrolled to where its end was.
  return { from: Math.min(to, Math.max(0, Math.floor(scrollTop / rowHeight) - spare)), to };
}
