/*
 * Lays effects out in a grid of which only the rows near the visible part exist. The measured
 * width gives the number of columns and the height of a row; the virtualizer turns these and the
 * scroll position of the shared `column` element into rows, and each row cuts its cards out of
 * `packs`. Cards are told when scrolling has stopped, so that their frames begin only then.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { useContext, useLayoutEffect } from 'react';
import type { EffectPack } from '../../../../common/compositions';
import { useWidth } from '../../../widgets';
import { LibrarySlots } from '../LibrarySlots';
import { EffectCard } from './EffectCard';

const LEAST_WIDTH = 236;
const COLUMN_GAP = 12;
const ROW_GAP = 16;
/** Name and facts under a preview. */
const TEXT_HEIGHT = 49;

interface EffectWallProps {
  packs: readonly EffectPack[];
  opened: EffectPack | undefined;
  onOpen: (entry: EffectPack) => void;
}

/** Only the rows in sight are drawn: each effect is a page of its own. */
export function EffectWall({ packs, opened, onOpen }: EffectWallProps) {
  const { width, attach } = useWidth();
  const { column } = useContext(LibrarySlots);
  // The last column has no gap after it, so one gap is added to the width first. At 1000 this
  // gives 1012 / 248 = 4.08, hence 4 columns; the lower bound of 1 also avoids a division by zero
  // below.
  const columns = Math.max(1, Math.floor((width + COLUMN_GAP) / (LEAST_WIDTH + COLUMN_GAP)));
  // A preview is 16 to 9. With 4 columns at 1000 a card is 1012 / 4 - 12 = 241 wide, its preview
  // about 135.6 high and the row about 184.6.
  const rowHeight = (((width + COLUMN_GAP) / columns - COLUMN_GAP) * 9) / 16 + TEXT_HEIGHT;
  const rows = useVirtualizer({
    count: Math.ceil(packs.length / columns),
    getScrollElement: () => column,
    estimateSize: () => rowHeight,
    gap: ROW_GAP,
    overscan: 2,
    isScrollingResetDelay: 100,
    enabled: width > 0,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows of another width have another height
  useLayoutEffect(() => rows.measure(), [rowHeight]);
  return (
    <div ref={attach} className="effect-wall" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map((row) => (
        <ul
          key={row.key}
          style={{ top: row.start, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
        >
          {packs.slice(row.index * columns, (row.index + 1) * columns).map((entry, position) => (
            <EffectCard
              key={entry.id}
              entry={entry}
              position={position}
              mayBegin={!rows.isScrolling}
              isChosen={entry === opened}
              onOpen={onOpen}
            />
          ))}
        </ul>
      ))}
    </div>
  );
}
