/*
 * Lays assets out in a grid whose rows are positioned by a virtualizer. The measured inner width
 * gives the number of columns, that gives the width of a tile, and that the height of a row. The
 * virtualizer knows only rows, so each row cuts its own assets out of the list. When the height
 * changes, its stored sizes have to be thrown away, or rows would overlap or drift apart.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { Check } from 'lucide-react';
import { memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { assetIdentityKey, assetTitle, type ProjectAsset } from '../../../common/assets';
import { useTranslation } from '../../language';
import { assetTypeBadge, formatFileSize, useEpisodeOfFile } from '../../stores';
import { onSinglePress } from '../../widgets';
import { renderAssetThumbnail } from '../previews/renderAssetThumbnail';
import './AssetGrid.css';

/**
 * The least width of a card, except where the box itself is narrower; wider boxes stretch the
 * cards to fill the row.
 */
const TILE_WIDTH = 184;
const COLUMN_GAP = 12;
const ROW_GAP = 16;
/** The name under the picture, and what lies between them. */
const NAME_HEIGHT = 24;

interface AssetGridProps {
  projectId: string;
  assets: readonly ProjectAsset[];
  onChoose: (asset: ProjectAsset) => void;
  /** The paths of the marked ones, where several can be. */
  selected?: ReadonlySet<string>;
  /** Stands in the corner of a card. */
  renderCorner?: (asset: ProjectAsset) => ReactNode;
  /** What was looked for: the answer to something else begins at the top. */
  search?: string;
}

/** Assets as pictures. Only the rows in sight are drawn: a long production collects thousands. */
export function AssetGrid({ projectId, assets, onChoose, selected, renderCorner, search }: AssetGridProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const width = useInnerWidth(scroller);
  // One gap is added because a row has one gap fewer than columns. At a width of 800, 812 / 196
  // gives 4 columns, each (800 - 36) / 4 = 191 wide, and rows of 191 * 9 / 16 + 24, about 131.4.
  // At least one column remains, so nothing below divides by zero.
  const columns = Math.max(1, Math.floor((width + COLUMN_GAP) / (TILE_WIDTH + COLUMN_GAP)));
  const tileWidth = (width - (columns - 1) * COLUMN_GAP) / columns;
  const rowHeight = (tileWidth * 9) / 16 + NAME_HEIGHT;
  const rows = useVirtualizer({
    count: Math.ceil(assets.length / columns),
    getScrollElement: () => scroller.current,
    // No row is measured in the page, so this figure is used as it stands: picture shape and name
    // height must agree with the style sheet.
    estimateSize: () => rowHeight,
    gap: ROW_GAP,
    overscan: 2,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows of another width have another height
  useLayoutEffect(() => rows.measure(), [rowHeight]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => void scroller.current?.scrollTo(0, 0), [search]);

  // The inner box has the height of all rows, which keeps the scrollbar true, while the drawn rows
  // are moved to their places. With 10 assets in 4 columns there are 3 rows; the last slice, from
  // 8 to 12, simply holds two.
  return (
    <div ref={scroller} className="asset-grid">
      <div style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map((row) => (
          <ul
            key={row.key}
            className="asset-grid__row"
            style={{
              gap: COLUMN_GAP,
              gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
              transform: `translateY(${row.start}px)`,
            }}
          >
            {assets.slice(row.index * columns, (row.index + 1) * columns).map((asset) => (
              <Card
                key={assetIdentityKey(asset)}
                projectId={projectId}
                asset={asset}
                isSelected={selected?.has(asset.path)}
                onChoose={onChoose}
                renderCorner={renderCorner}
              />
            ))}
          </ul>
        ))}
      </div>
    </div>
  );
}

interface CardProps extends Pick<AssetGridProps, 'projectId' | 'onChoose' | 'renderCorner'> {
  asset: ProjectAsset;
  /**
   * Undefined where nothing can be marked: React then leaves out `aria-pressed`, and the card is
   * read as a plain button instead of a toggle.
   */
  isSelected: boolean | undefined;
}

/** Scrolling draws the new ones alone. */
const Card = memo(({ projectId, asset, isSelected, onChoose, renderCorner }: CardProps) => {
  const { t } = useTranslation();
  const { type, size, path } = asset;
  // The episode is added only if the file has one; `filter` drops the missing part together with
  // its separator.
  const name = [assetTitle(asset), useEpisodeOfFile()(path)].filter(Boolean).join(' · ');
  // The corner stands beside the button, not in it, since it may hold a button of its own and HTML
  // forbids nesting them.
  return (
    <li className="asset-card">
      <button
        type="button"
        className="asset-card__choose"
        title={name}
        aria-label={`${name}, ${assetTypeBadge(type)}, ${formatFileSize(size)}`}
        aria-pressed={isSelected}
        onClick={onSinglePress(() => onChoose(asset))}
      >
        <span className="asset-card__picture">
          {renderAssetThumbnail(projectId, asset, t)}
          {type === 'video' && <FilmSign />}
          {isSelected && <Check size={14} className="asset-card__tick" />}
        </span>
        <span className="asset-card__name tl-one-line">{name}</span>
      </button>
      {renderCorner && <span className="asset-card__corner">{renderCorner(asset)}</span>}
    </li>
  );
});

/** Tells a film from a still. */
function FilmSign() {
  return (
    <span className="asset-card__film">
      <svg viewBox="0 0 10 10" aria-hidden="true">
        <path d="M2 1l7 4-7 4z" />
      </svg>
    </span>
  );
}

/** Without padding and scrollbar. */
function useInnerWidth(element: React.RefObject<HTMLElement | null>): number {
  // Until the box is measured this yields exactly one column: (184 + 12) / 196.
  const [width, setWidth] = useState(TILE_WIDTH);
  // A layout effect measures before the browser paints, so the single column of the first pass is
  // not seen.
  useLayoutEffect(() => {
    const box = element.current;
    if (!box) return;
    const measure = () => {
      // `clientWidth` leaves out the scrollbar but includes the padding, which is therefore taken
      // off; a value that cannot be parsed counts as 0.
      const { paddingLeft, paddingRight } = getComputedStyle(box);
      setWidth(
        box.clientWidth - (Number.parseFloat(paddingLeft) || 0) - (Number.parseFloat(paddingRight) || 0),
      );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(box);
    return () => observer.disconnect();
  }, [element]);
  return width;
}
