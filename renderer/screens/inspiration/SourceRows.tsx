/*
 * Draws the two sorts of row in the sidebar of sources: a category that can be unfolded, and a
 * feed. Both hold no state: what is current, busy or reachable by Tab is decided by the caller and
 * comes in as props.
 */
import { ChevronRight, Folder, Plus } from 'lucide-react';
import { useTranslation } from '../../language';
import { IconButton, Spinner } from '../../widgets';
import { FeedSign } from './articles/FeedSign';
import { ALL_CATEGORY_TITLE } from './createInspirationFeed';

interface RowProps {
  /**
   * Written to data-row on the button, which lets a row be found again in the page.
   */
  rowKey: string;
  title: string;
  /** The Tab key stops here. */
  isStop: boolean;
  /** Something that was asked of it is on its way. */
  isBusy: boolean;
  /**
   * When false, aria-current is passed as undefined, so the attribute is left out altogether.
   */
  isCurrent: boolean;
  onSelect: () => void;
}

export function CategoryRow(
  props: RowProps & { count: number; isExpanded: boolean; holdsCurrent: boolean; onAddSource: () => void },
) {
  // The button for adding a source stands beside the row's button, since one button may not hold
  // another. It appears just where the title equals ALL_CATEGORY_TITLE, so a change to that
  // constant or to the title makes it vanish.
  const { t } = useTranslation();
  const { title, isStop } = props;
  return (
    <div className="reader-category">
      <button
        type="button"
        className="sidebar-row"
        data-row={props.rowKey}
        tabIndex={isStop ? 0 : -1}
        aria-current={props.isCurrent || undefined}
        aria-expanded={props.isExpanded}
        data-holds-current={props.holdsCurrent || undefined}
        onClick={props.onSelect}
      >
        <ChevronRight size={14} className="sidebar-row__chevron" />
        <Folder size={16} />
        <span className="sidebar-row__name">{title}</span>
        {props.isBusy ? <Spinner /> : <span className="sidebar-row__aside">{props.count}</span>}
      </button>
      {title === ALL_CATEGORY_TITLE && (
        <IconButton label={t('inspiration.addRssSource')} onClick={props.onAddSource}>
          <Plus size={16} />
        </IconButton>
      )}
    </div>
  );
}

/**
 * Has no count to show, so the spinner is added at the end instead of taking a number's place.
 */
export function FeedRow({ rowKey, title, isStop, isBusy, isCurrent, onSelect }: RowProps) {
  return (
    <button
      type="button"
      className="sidebar-row reader-feed"
      data-row={rowKey}
      tabIndex={isStop ? 0 : -1}
      aria-current={isCurrent || undefined}
      onClick={onSelect}
    >
      <FeedSign title={title} />
      <span className="sidebar-row__name">{title}</span>
      {isBusy && <Spinner />}
    </button>
  );
}
