import { ArrowLeft } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { t } from '../language';
import { IconButton } from './Button';
import { joinClassNames } from './joinClassNames';
import './CentredPage.css';

interface CentredPageProps {
  title: ReactNode;
  onBack: () => void;
  /** Stand at the right of the head. */
  actions?: ReactNode;
  /** What can be gone to, as buttons of the class `centred-page__entry`; without it the column takes the whole width. */
  nav?: ReactNode;
  navLabel?: string;
  /** Stays under the column while that scrolls. */
  foot?: ReactNode;
  column?: Ref<HTMLDivElement>;
  /** For tables and cards, which need more than a column of text. */
  isWide?: boolean;
  /** For walls of things: as wide as the window. */
  isFull?: boolean;
  /** The children stand beside the list by themselves, without the column that scrolls. */
  ownsScroll?: boolean;
  children: ReactNode;
}

/** Names the page for a screen reader. There is one at a time. */
export const PAGE_TITLE_ID = 'page-title';

/** A page over the window: head, list and column as one block in its middle. Only the column scrolls. */
export function CentredPage(props: CentredPageProps) {
  const { title, onBack, actions, nav, navLabel, foot, column, isWide, isFull, ownsScroll, children } = props;
  return (
    <div
      className={joinClassNames(
        'centred-page',
        !nav && 'centred-page--plain',
        isWide && 'centred-page--wide',
        isFull && 'centred-page--full',
      )}
    >
      <header className="centred-page__head">
        <IconButton label={t('common.back')} onClick={onBack}>
          <ArrowLeft size={20} strokeWidth={1.6} />
        </IconButton>
        <h1 id={PAGE_TITLE_ID} className="tl-one-line">
          {title}
        </h1>
        {actions}
      </header>
      {nav && (
        <nav className="centred-page__nav" aria-label={navLabel}>
          {nav}
        </nav>
      )}
      {ownsScroll ? (
        children
      ) : (
        <div ref={column} className="centred-page__column">
          {children}
        </div>
      )}
      {foot && <footer className="centred-page__foot">{foot}</footer>}
    </div>
  );
}
