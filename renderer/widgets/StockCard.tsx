import { Check, Eye, X } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { t } from '../language';
import { Button, IconButton } from './Button';
import { joinClassNames } from './joinClassNames';
import { Spinner } from './Status';
import './StockCard.css';

export type StockImportStatus = 'idle' | 'downloading' | 'done' | 'error';

/** What every card of a stock service takes. */
export interface StockCardProps<Item extends StockItem> {
  item: Item;
  isSelected?: boolean;
  onSelect: (id: Item['id']) => void;
  onImport?: (item: Item) => void;
  importStatus?: StockImportStatus;
  /** Leaves out the button that imports. */
  hideImport?: boolean;
  /** Shows the original. */
  onPreview?: (item: Item) => void;
  /** Where it stands, in a grid that places its tiles. The picture takes what the line under it leaves. */
  style?: CSSProperties;
}

interface StockItem {
  id: string | number;
  width: number;
  height: number;
}

interface StockFrameProps<Item extends StockItem> extends StockCardProps<Item> {
  service: 'pexels' | 'giphy';
  title: string;
  caption: string;
  /** Shows until the picture is there. */
  colour?: string;
  /** Lies on the picture. */
  badge?: ReactNode;
  /** The picture itself. */
  children: ReactNode;
}

/** What the button says that takes one, of the texts of its service. */
export const IMPORT_TEXTS: Record<StockImportStatus, string> = {
  idle: 'addToLibrary',
  downloading: 'importing',
  done: 'imported',
  error: 'retry',
};

const STATUS_SIGNS: Record<StockImportStatus, ReactNode> = {
  idle: null,
  downloading: <Spinner />,
  done: <Check size={16} />,
  error: <X size={16} />,
};

/** A picture or film of a stock service, with what can be done with it. */
export function StockCard<Item extends StockItem>(props: StockFrameProps<Item>) {
  const { item, service, title, caption, colour, badge, children, style } = props;
  const { isSelected = false, onSelect, onImport, importStatus = 'idle', hideImport, onPreview } = props;
  return (
    <figure
      className={joinClassNames('stock-card', isSelected && 'stock-card--selected')}
      style={style}
      data-status={importStatus}
    >
      <div className="stock-card__picture">
        <button
          type="button"
          className="stock-card__select"
          aria-pressed={isSelected}
          aria-label={title}
          title={title}
          style={colour ? { background: colour } : undefined}
          onClick={() => onSelect(item.id)}
        >
          {children}
        </button>
        {badge}
        {importStatus !== 'idle' && (
          <span className={`stock-card__status stock-card__status--${importStatus}`}>
            {STATUS_SIGNS[importStatus]}
          </span>
        )}
        {onPreview && (
          <IconButton
            className="stock-card__preview"
            label={t('assets.viewOriginal')}
            onClick={() => onPreview(item)}
          >
            <Eye size={16} />
          </IconButton>
        )}
        {!hideImport && onImport && (
          <Button
            className="stock-card__import"
            disabled={importStatus === 'downloading'}
            onClick={() => onImport(item)}
          >
            {t(`assets.${service}.${IMPORT_TEXTS[importStatus]}`)}
          </Button>
        )}
      </div>
      <figcaption>
        <span className="tl-one-line">{caption}</span>
        <span className="tl-figures">
          {item.width}×{item.height}
        </span>
      </figcaption>
    </figure>
  );
}
