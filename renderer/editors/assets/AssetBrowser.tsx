import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { assetIdentityKey, type ProjectAsset } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { EmptyState, Input, Notice, Spinner, Tabs } from '../../widgets';
import { renderAssetThumbnail } from '../previews/renderAssetThumbnail';
import type { AssetBrowserState } from './useAssetBrowser';
import './AssetBrowser.css';

interface AssetBrowserProps {
  browser: AssetBrowserState;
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
  return (
    <div className="asset-browser">
      <div className="asset-browser__head">
        <Tabs
          label={t('assets.title')}
          value={filter}
          onChange={setFilter}
          tabs={tabs.map(({ value, labelKey, glyph }) => ({
            value,
            label: (
              <>
                <span aria-hidden>{glyph}</span> {t(labelKey)}
              </>
            ),
          }))}
        />
        <Input
          type="search"
          placeholder={t('assets.searchPlaceholder')}
          aria-label={t('common.search')}
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      <div className="asset-browser__content">
        {source.state === 'loading' ? (
          <Spinner label={t('common.loading')} />
        ) : source.state === 'failed' ? (
          <Notice tone="danger">{messageOf(source.error, t('assets.loadFailed'))}</Notice>
        ) : assets.length === 0 ? (
          <EmptyState title={t('assets.noAssets')} text={search ? undefined : t('assets.noAssetsDesc')} />
        ) : (
          <ul className="asset-browser__grid">
            {assets.map((asset) => (
              <li key={assetIdentityKey(asset)} className="asset-card">
                <button
                  type="button"
                  className="asset-card__choose"
                  title={asset.name}
                  aria-pressed={selected?.has(asset.path)}
                  onClick={() => onChoose(asset)}
                >
                  <span className="asset-card__picture">
                    {renderAssetThumbnail(projectId, asset, t)}
                    {selected?.has(asset.path) && <Check size={14} className="asset-card__tick" />}
                  </span>
                  <span className="asset-card__name tl-one-line">{asset.name}</span>
                </button>
                {renderCorner && <span className="asset-card__corner">{renderCorner(asset)}</span>}
              </li>
            ))}
          </ul>
        )}
      </div>
    </div>
  );
}
