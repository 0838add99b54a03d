/*
 * Shows the assets it is given as a table-like column: a fixed head, then one row per asset with
 * picture, name, type, size and date. The caller owns the list and the search. A press on a row
 * goes back through `onChoose`, and the last cell is filled by `renderActions`. Rows are handed to
 * `RowsInSight`, which calls the render function with an asset and tells rows apart by
 * `assetIdentityKey`.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { assetIdentityKey, assetTitle, type ProjectAsset } from '../../../common/assets';
import { renderAssetThumbnail } from '../../editors';
import { useTranslation } from '../../language';
import { assetTypeBadge, formatFileSize, localeOf, useEpisodeOfFile } from '../../stores';
import { Badge, RowsInSight } from '../../widgets';

/**
 * One number serves for every row, whatever the asset, so a change to what a row contains has to
 * keep to this height.
 */
const ROW_HEIGHT = 45;

interface AssetRowsProps {
  projectId: string;
  assets: readonly ProjectAsset[];
  onChoose: (asset: ProjectAsset) => void;
  renderActions: (asset: ProjectAsset) => ReactNode;
  /** What was looked for: the answer to something else begins at the top. */
  search: string;
}

/** Assets as a list, with what is known of each. */
export function AssetRows({ projectId, assets, onChoose, renderActions, search }: AssetRowsProps) {
  const { t, language } = useTranslation();
  const episodeOfFile = useEpisodeOfFile();
  // Held so that a changed `search` can send the list back to its top. A layout effect runs before
  // the browser paints, so new results are not seen at the old offset. `void` makes the effect
  // return undefined, since React would take a returned value for a cleanup function.
  const column = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => void column.current?.scrollTo(0, 0), [search]);
  return (
    <div ref={column} className="asset-rows">
      <div className="asset-row asset-row--head">
        <span />
        <span>{t('assets.name')}</span>
        <span>{t('assets.type')}</span>
        <span>{t('assets.size')}</span>
        <span>{t('assets.date')}</span>
        <span />
      </div>
      <RowsInSight rows={assets} keyOf={assetIdentityKey} height={ROW_HEIGHT}>
        {(asset) => {
          const { type, size, createdAt, path } = asset;
          // An empty part is dropped before joining: "Door" with "Episode 2" gives "Door · Episode
          // 2", and without an episode just "Door", with no stray dot.
          const name = [assetTitle(asset), episodeOfFile(path)].filter(Boolean).join(' · ');
          const badge = assetTypeBadge(type);
          // The choosing button has no content and stands beside the cells rather than around
          // them, because HTML allows no button inside a button and the actions may hold some. Its
          // `aria-label` therefore has to carry name, type and size.
          return (
            <div className="asset-row">
              <button
                type="button"
                className="asset-row__choose"
                title={name}
                aria-label={`${name}, ${badge}, ${formatFileSize(size)}`}
                onClick={() => onChoose(asset)}
              />
              <span className="asset-row__picture">{renderAssetThumbnail(projectId, asset, t)}</span>
              <span className="tl-one-line">{name}</span>
              <span>
                <Badge>{badge}</Badge>
              </span>
              <span className="tl-figures">{formatFileSize(size)}</span>
              <span className="tl-figures">{new Date(createdAt).toLocaleDateString(localeOf(language))}</span>
              <span className="asset-row__actions">{renderActions(asset)}</span>
            </div>
          );
        }}
      </RowsInSight>
    </div>
  );
}
