import { Check, Eye, Play, X } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import type { PexelsPhoto, PexelsVideo } from '../../common/stock';
import { t } from '../language';
import { Button, IconButton } from './Button';
import { joinClassNames } from './joinClassNames';
import { formatMinutesSeconds } from './players';
import { Spinner } from './Status';
import { Thumbnail } from './Thumbnail';
import './PexelsCard.css';

export type PexelsItem = PexelsPhoto | PexelsVideo;
export type StockImportStatus = 'idle' | 'downloading' | 'done' | 'error';

interface PexelsCardProps<Item extends PexelsItem> {
  item: Item;
  type: 'photo' | 'video';
  isSelected?: boolean;
  onSelect: (id: number) => void;
  onImport?: (item: Item) => void;
  importStatus?: StockImportStatus;
  /** Leaves out the button that imports. */
  hideImport?: boolean;
  /** Shows the original. */
  onPreview?: (item: Item) => void;
  /** Where it stands, in a grid that places its tiles. The picture takes what the line under it leaves. */
  style?: CSSProperties;
}

const IMPORT_TEXTS: Record<StockImportStatus, string> = {
  idle: 'assets.pexels.addToLibrary',
  downloading: 'assets.pexels.importing',
  done: 'assets.pexels.imported',
  error: 'assets.pexels.retry',
};

const STATUS_SIGNS: Record<StockImportStatus, ReactNode> = {
  idle: null,
  downloading: <Spinner />,
  done: <Check size={16} />,
  error: <X size={16} />,
};

/** A photo or film of the stock service, with the name of who made it. */
export function PexelsCard<Item extends PexelsItem>({
  item,
  type,
  isSelected = false,
  onSelect,
  onImport,
  importStatus = 'idle',
  hideImport = false,
  onPreview,
  style,
}: PexelsCardProps<Item>) {
  const author = pexelsAuthor(item);
  const title = ('alt' in item && item.alt) || author;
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
          style={'avgColor' in item ? { background: item.avgColor } : undefined}
          onClick={() => onSelect(item.id)}
        >
          <Thumbnail url={item.thumbnailUrl} width={280} alt={title} />
        </button>
        {type === 'video' && 'duration' in item && (
          <span className="pexels-card__length tl-figures">
            <Play size={10} fill="currentColor" />
            {formatMinutesSeconds(item.duration)}
          </span>
        )}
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
        <span className="tl-one-line">{t('assets.pexels.byPhotographer', { name: author })}</span>
        <span className="tl-figures">
          {item.width}×{item.height}
        </span>
      </figcaption>
    </figure>
  );
}

/** Who took the photo or made the film. */
export function pexelsAuthor(item: Partial<PexelsPhoto> & Partial<PexelsVideo>): string {
  return item.photographer ?? item.user?.name ?? '';
}
