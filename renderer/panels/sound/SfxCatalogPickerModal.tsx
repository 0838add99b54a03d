/*
 * Lets the user search, filter and page through the sound library in a dialog and take one sound
 * from it. The useSfxCatalog hook holds the state: the field and the category pills write into it,
 * and the list, the count and the footer draw what it returns. Picking an entry runs the caller's
 * onAdopt and closes the dialog if that succeeds.
 */
import { Search } from 'lucide-react';
import { useTranslation } from '../../language';
import { Button, Dialog, EmptyState, Input, joinClassNames, Notice, Spinner } from '../../widgets';
import { Pills } from '../fields';
import { SfxChoices } from './SfxChoices';
import { SfxPages } from './SfxPages';
import { useSfxCatalog } from './useSfxCatalog';
import './SfxCatalogPickerModal.css';

interface SfxCatalogPickerModalProps {
  /** What is looked for at first. */
  initialQuery?: string;
  /**
   * Called by the dialog itself, and also after a sound has been taken.
   */
  onClose(): void;
  /** Throws when the sound cannot be used. */
  onAdopt(entryId: string): Promise<void>;
}

/** The whole sound library, to take one sound from. */
export function SfxCatalogPickerModal({ initialQuery, onClose, onAdopt }: SfxCatalogPickerModalProps) {
  const { t } = useTranslation();
  const catalog = useSfxCatalog({ initialQuery });
  // What was shown last can stay in place during loading: the list then gets its "old" look, and
  // the spinner is kept for the time when there is nothing to show. A failure likewise appears
  // above the entries and does not replace them.
  const { query, category, categories, shown, failure, isLoading, pageCount, preview } = catalog;
  const searchLabel = t('assets.sfx.searchPlaceholder');
  return (
    <Dialog
      title={t('canvas.aiSfx.catalogPickerTitle')}
      onClose={onClose}
      width={640}
      footer={pageCount > 1 && <SfxPages catalog={catalog} />}
    >
      <div className="sfx-picker">
        <div className="sfx-picker__search">
          <Search size={16} aria-hidden />
          <Input
            type="search"
            value={query}
            placeholder={searchLabel}
            aria-label={searchLabel}
            onChange={({ target }) => catalog.setQuery(target.value)}
          />
          <span className="tl-figures" role="status">
            {isLoading ? t('common.loading') : shown && t('assets.sfx.resultCount', { count: shown.total })}
          </span>
        </div>
        {categories.length > 1 && (
          <Pills
            label={t('assets.filterByType')}
            options={categories}
            value={category}
            onChange={catalog.setCategory}
          />
        )}
        <div className={joinClassNames('sfx-picker__list', isLoading && 'sfx-picker__list--old')}>
          {!shown && isLoading && <Spinner label={t('common.loading')} />}
          {failure && (
            <>
              <Notice tone="danger">{failure}</Notice>
              <Button disabled={isLoading} onClick={catalog.reload}>
                {t('common.retry')}
              </Button>
            </>
          )}
          {shown?.total === 0 && !failure && (
            <EmptyState title={t(query.trim() ? 'assets.sfx.noResults' : 'assets.sfx.emptyCatalog')} />
          )}
          <SfxChoices
            entries={shown?.entries ?? []}
            preview={preview}
            onAdopt={async (entryId) => {
              // Waits before closing. If this throws, onClose is skipped: the dialog stays open
              // and the error passes on to the list, where another try is possible.
              await onAdopt(entryId);
              onClose();
            }}
          />
        </div>
      </div>
    </Dialog>
  );
}
