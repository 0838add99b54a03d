/*
 * Shows one stock result large, with a footer to step through its neighbours and to take it into
 * the project. It holds no state: position, import status and the handlers come in as props, so a
 * step shows once the caller passes the new position.
 */
import { Check } from 'lucide-react';
import { useTranslation } from '../../../language';
import { MediaPreviewDialog } from '../../../panels';
import type { StockMediaResult, StockMediaTab } from '../../../stores';
import { Button, IMPORT_TEXTS, pexelsAuthor, Steps, type StockImportStatus } from '../../../widgets';

interface StockPreviewDialogProps {
  tab: StockMediaTab;
  items: readonly StockMediaResult[];
  position: number;
  onStep: (position: number) => void;
  statusOf: (item: StockMediaResult) => StockImportStatus;
  onTake: (item: StockMediaResult) => void;
  onClose: () => void;
}

/** One result, large, with those beside it. */
export function StockPreviewDialog(props: StockPreviewDialogProps) {
  const { tab, items, position, onStep, statusOf, onTake, onClose } = props;
  const { t } = useTranslation();
  // The position must lie within the list; StockSearchPanel draws this dialog only when there is
  // an item at it.
  const item = items[position]!;
  // Results with a title field get no author; the others are credited by name in the footer.
  const author = 'title' in item ? undefined : pexelsAuthor(item);
  // An empty title gives the fallback text. A result with neither title nor alt, or with an empty
  // alt, gives '' here, and the dialog is then named after the author.
  const name =
    'title' in item ? item.title || t('assets.giphy.fallbackTitle') : 'alt' in item ? item.alt : '';
  const status = statusOf(item);
  const service = tab === 'giphy' ? 'giphy' : 'pexels';
  return (
    <MediaPreviewDialog
      src={item.downloadUrl || item.thumbnailUrl}
      poster={tab === 'giphy' ? undefined : item.thumbnailUrl}
      size={{ width: item.width, height: item.height }}
      name={name || author || ''}
      isVideo={tab === 'pexels-video'}
      onClose={onClose}
      foot={
        <footer className="stock-preview__foot">
          <span className="tl-one-line">
            {[author && t('assets.pexels.byPhotographer', { name: author }), `${item.width}×${item.height}`]
              .filter(Boolean)
              .join(' · ')}
          </span>
          <Steps
            position={position}
            count={items.length}
            onStep={onStep}
            previousLabel={t('common.previous')}
            nextLabel={t('common.next')}
          />
          <Button tone="primary" disabled={status === 'downloading'} onClick={() => onTake(item)}>
            {status === 'done' && <Check size={16} />}
            {t(`assets.${service}.${IMPORT_TEXTS[status]}`)}
          </Button>
        </footer>
      }
    />
  );
}
