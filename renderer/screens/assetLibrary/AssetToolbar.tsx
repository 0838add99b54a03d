/*
 * Draws the head of the asset library: the tabs for the kinds, then the tools that suit the chosen
 * kind. It keeps no state; filter, search text and view come in as props and each change goes out
 * through its callback, so the parent must pass the new value back for it to appear. Which tools
 * are shown follows from the filter alone. `AddFiles` is exported as well, so that the same file
 * picker can be placed elsewhere.
 */
import { LayoutGrid, List } from 'lucide-react';
import { useRef } from 'react';
import { AssetTabs } from '../../editors';
import { useTranslation } from '../../language';
import { type AssetLibraryFilter, assetFilterOptions, EXTERNAL_ASSET_SOURCES } from '../../stores';
import { Button, IconButton, Input } from '../../widgets';

export type AssetView = 'grid' | 'list';

interface AssetToolbarProps {
  filter: AssetLibraryFilter;
  onFilter: (filter: AssetLibraryFilter) => void;
  /**
   * Handed to `assetFilterOptions`, which builds the tabs from it.
   */
  offersAnchors: boolean;
  search: string;
  onSearch: (text: string) => void;
  view: AssetView;
  onView: (view: AssetView) => void;
  /** How many files are shown. */
  count: number;
  onAdd: (files: readonly File[]) => void;
}

/**
 * `as const` keeps each `view` and `labelKey` a literal type, so `view` fits `onView` without a
 * cast and the keys are not widened to plain strings.
 */
const VIEWS = [
  { view: 'grid', labelKey: 'assets.gridView', Icon: LayoutGrid },
  { view: 'list', labelKey: 'assets.listView', Icon: List },
] as const;

/** Kinds, search and view. What looks elsewhere brings a search of its own. */
export function AssetToolbar(props: AssetToolbarProps) {
  const { filter, onFilter, offersAnchors, search, onSearch, view, onView, count, onAdd } = props;
  const { t } = useTranslation();
  // For an external source the count, the search field and the view switch are left out, while the
  // button for adding files stays. For 'anchors' it is the other way round: count and search stay,
  // view switch and button go.
  const isElsewhere = EXTERNAL_ASSET_SOURCES.includes(filter);
  return (
    <header className="asset-library__head">
      <AssetTabs
        label={t('assets.filterByType')}
        value={filter}
        onChange={onFilter}
        tabs={assetFilterOptions(offersAnchors)}
      />
      <div className="asset-library__tools">
        {!isElsewhere && (
          <>
            <span className="asset-library__count tl-figures">
              {count} {t(count === 1 ? 'assets.item' : 'assets.items')}
            </span>
            <Input
              type="search"
              className="tl-input--bar"
              placeholder={t('assets.searchPlaceholder')}
              aria-label={t('assets.searchPlaceholder')}
              value={search}
              onChange={({ target }) => onSearch(target.value)}
            />
          </>
        )}
        {!isElsewhere && filter !== 'anchors' && (
          <div className="asset-library__views" role="radiogroup">
            {VIEWS.map(({ view: value, labelKey, Icon }) => (
              <IconButton
                key={value}
                label={t(labelKey)}
                role="radio"
                aria-checked={view === value}
                onClick={() => onView(value)}
              >
                <Icon size={16} />
              </IconButton>
            ))}
          </div>
        )}
        {filter !== 'anchors' && <AddFiles onAdd={onAdd} />}
      </div>
    </header>
  );
}

/** Lets the user pick files of his disk. */
export function AddFiles({ onAdd }: Pick<AssetToolbarProps, 'onAdd'>) {
  const { t } = useTranslation();
  // The native file input is hidden, and the visible button opens the picker by clicking it
  // through this ref.
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button onClick={() => input.current?.click()}>{t('assets.addFiles')}</Button>
      <input
        ref={input}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // The files are copied into an array before the value is cleared, because clearing it
          // empties the input's own list. `files` may be null, which gives an empty array.
          const files = [...(target.files ?? [])];
          // The same file can be chosen again.
          target.value = '';
          // An empty selection is dropped here, so `onAdd` gets at least one file.
          if (files.length > 0) onAdd(files);
        }}
      />
    </>
  );
}
