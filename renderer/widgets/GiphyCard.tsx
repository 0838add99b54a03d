import { Check, Eye, X } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import type { GiphyGif } from '../../common/stock';
import { t } from '../language';
import { Button, IconButton } from './Button';
import { joinClassNames } from './joinClassNames';
import type { StockImportStatus } from './PexelsCard';
import { Spinner } from './Status';
import './PexelsCard.css';

interface GiphyCardProps {
  item: GiphyGif;
  isSelected?: boolean;
  onSelect: (id: string) => void;
  onImport?: (item: GiphyGif) => void;
  importStatus?: StockImportStatus;
  /** Leaves out the button that imports. */
  hideImport?: boolean;
  onPreview?: (item: GiphyGif) => void;
  /** Where it stands, in a grid that places its tiles. */
  style?: CSSProperties;
}

const IMPORT_TEXTS: Record<StockImportStatus, string> = {
  idle: 'assets.giphy.addToLibrary',
  downloading: 'assets.giphy.importing',
  done: 'assets.giphy.imported',
  error: 'assets.giphy.retry',
};

const STATUS_SIGNS: Record<StockImportStatus, ReactNode> = {
  idle: null,
  downloading: <Spinner />,
  done: <Check size={16} />,
  error: <X size={16} />,
};

/** An animated picture of the stock service, in the same frame as its photos and films. */
export function GiphyCard({
  item,
  isSelected = false,
  onSelect,
  onImport,
  importStatus = 'idle',
  hideImport = false,
  onPreview,
  style,
}: GiphyCardProps) {
  const title = item.title || t('assets.giphy.fallbackTitle');
  return (
    <figure
      className={joinClassNames('pexels-card', isSelected && 'pexels-card--selected')}
      style={style}
      data-status={importStatus}
    >
      <div className="pexels-card__picture">
        <button
          type="button"
          className="pexels-card__select"
          aria-pressed={isSelected}
          aria-label={title}
          title={title}
          onClick={() => onSelect(item.id)}
        >
          {/* No thumbnail: a small copy would stand still. */}
          <img className="pexels-card__moving" src={item.thumbnailUrl} alt={title} loading="lazy" />
        </button>
        {importStatus !== 'idle' && (
          <span className={`pexels-card__status pexels-card__status--${importStatus}`}>
            {STATUS_SIGNS[importStatus]}
          </span>
        )}
        {onPreview && (
          <IconButton
            className="pexels-card__preview"
            label={t('assets.viewOriginal')}
            onClick={() => onPreview(item)}
          >
            <Eye size={16} />
          </IconButton>
        )}
        {!hideImport && onImport && (
          <Button
            className="pexels-card__import"
            disabled={importStatus === 'downloading'}
            onClick={() => onImport(item)}
          >
            {t(IMPORT_TEXTS[importStatus])}
          </Button>
        )}
      </div>
      <figcaption>
        <span className="tl-one-line">{title}</span>
        <span className="tl-figures">
          {item.width}×{item.height}
        </span>
      </figcaption>
    </figure>
  );
}
