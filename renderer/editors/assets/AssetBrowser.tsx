/*
 * Draws the tabs, the search field and the result for whoever owns the browser state; it keeps
 * none itself. What is typed or chosen goes back through the setters in `browser`, and the
 * shortened list returns as `assets`. Below the head stands either the grid or one note: loading,
 * failed or empty.
 */
import { Images } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { EmptyState, Input, Notice, Spinner } from '../../widgets';
import { AssetGrid } from './AssetGrid';
import { AssetTabs } from './AssetTabs';
import type { AssetBrowserState } from './useAssetBrowser';
import './AssetBrowser.css';

interface AssetBrowserProps {
  browser: AssetBrowserState;
  /**
   * Called with the asset of a pressed card; whether that opens, picks or marks it is up to the
   * caller.
   */
  onChoose: (asset: ProjectAsset) => void;
  /** The paths of the marked ones, where several can be. */
  selected?: ReadonlySet<string>;
  /** Stands in the corner of a card. */
  renderCorner?: (asset: ProjectAsset) => ReactNode;
}

/** Tabs, search and cards. */
export function AssetBrowser({ browser, onChoose, selected, renderCorner }: AssetBrowserProps) {
  const { t } = useTranslation();
  const { projectId, tabs, filter, setFilter, search, setSearch, source, assets } = browser;
  // Both conditions are needed: on the tab of reference pictures `assets` can already hold some
  // while `source` still loads. The key mounts a new grid for each tab, so it starts at the top.
  // When a search finds nothing, the hint on how to fill the project is left out.
  return (
    <div className="asset-browser">
      <div className="asset-browser__head">
        <AssetTabs label={t('assets.title')} value={filter} onChange={setFilter} tabs={tabs} />
        <Input
          type="search"
          className="tl-input--bar"
          placeholder={t('assets.searchPlaceholder')}
          aria-label={t('common.search')}
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      {source.state === 'ready' && assets.length > 0 ? (
        <AssetGrid
          key={filter}
          projectId={projectId}
          assets={assets}
          onChoose={onChoose}
          selected={selected}
          renderCorner={renderCorner}
        />
      ) : (
        <div className="asset-browser__note">
          {source.state === 'loading' ? (
            <Spinner label={t('common.loading')} />
          ) : source.state === 'failed' ? (
            <Notice tone="danger">{messageOf(source.error, t('assets.loadFailed'))}</Notice>
          ) : (
            <EmptyState
              icon={<Images />}
              title={t('assets.noAssets')}
              text={search ? undefined : t('assets.noAssetsDesc')}
            />
          )}
        </div>
      )}
    </div>
  );
}
