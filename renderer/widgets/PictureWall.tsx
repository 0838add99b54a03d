import { type ReactNode, useMemo } from 'react';
import { layoutMasonry } from './masonry';
import type { PictureShapes } from './usePictureShapes';
import { useWidth } from './useWidth';
import './PictureWall.css';

interface PictureWallProps<Item> {
  /** As they were loaded: a page never moves those before it. */
  pages: readonly (readonly Item[])[];
  /** Of `usePictureShapes`. A page is shown once its shapes are known. */
  shapes: PictureShapes;
  minColumnWidth?: number;
  /** Draws one, in a box of the size that it takes. */
  children: (item: Item, width: number) => ReactNode;
}

/** A wall of pictures in their own shapes, without holes. */
export function PictureWall<Item extends { id: string | number }>({
  pages,
  shapes,
  minColumnWidth,
  children,
}: PictureWallProps<Item>) {
  const { width, attach } = useWidth();
  const { cells, totalHeight } = useMemo(() => {
    const unknown = pages.findIndex((page) => page.some(({ id }) => !shapes.has(String(id))));
    const shown = unknown < 0 ? pages : pages.slice(0, unknown);
    return layoutMasonry(shown, ({ id }) => shapes.get(String(id))!, width, minColumnWidth);
  }, [pages, shapes, width, minColumnWidth]);

  return (
    <div ref={attach} className="picture-wall" style={{ height: totalHeight }}>
      {width > 0 &&
        cells.map(({ item, ...place }) => (
          <div key={item.id} className="picture-wall__cell" style={place}>
            {children(item, place.width)}
          </div>
        ))}
    </div>
  );
}
