/*
 * Draws one article, either as a card for the grid or as a single line for the rows. Both read
 * picture and summary from gistOf, share the open button and the action buttons, and pass each
 * press on to the actions they were given. Both are memoized, so scrolling and moving the Tab stop
 * redraw just the articles whose props have changed. That holds as long as the caller keeps
 * handing over the same actions object.
 */
import { ExternalLink, Star } from 'lucide-react';
import { memo } from 'react';
import type { InspirationEntry } from '../../../../common/feeds';
import { t, useTranslation } from '../../../language';
import { Badge, Button, IconButton, Thumbnail } from '../../../widgets';
import { formatEntryAge, gistOf } from './entryTexts';
import { FeedSign } from './FeedSign';

/** What can be done with an article. The same object each time, please, or all cards are drawn anew. */
export interface EntryActions {
  onCreateProject: (entry: InspirationEntry) => void;
  onViewFull: (entry: InspirationEntry) => void;
  /**
   * Takes the id alone, unlike the two above, which need the entry itself.
   */
  onToggleBookmark: (entryId: number) => void;
  onOpenUrl: (url: string) => void;
}

export interface EntryProps {
  entry: InspirationEntry;
  /**
   * An ad gets a badge and no unread dot, whether or not it has been read.
   */
  isAd: boolean;
  /**
   * Decided by the caller, because an article opened a moment ago counts as read before its own
   * status says so.
   */
  isRead: boolean;
  /** The Tab key stops here; of all articles at one. */
  isStop: boolean;
  actions: EntryActions;
}

/** An article on the wall: its picture, or where there is none more of its words. */
export const InspirationEntryCard = memo(function InspirationEntryCard({
  width,
  ...props
}: EntryProps & { width: number }) {
  // width is taken out of props above, so that what is spread into OpenEntry and Presses is just
  // what they share with the row.
  const { entry, isAd, isRead } = props;
  // Called for its effect, not its result: the texts come from the imported t, and memo skips a
  // draw when the props are equal. Without this hook a change of language would not reach a card
  // already drawn.
  useTranslation();
  // Either may be missing: without a summary the paragraph is left out, without a picture its box
  // stays but is empty.
  const { summary, picture } = gistOf(entry);
  return (
    <article className="entry-card tl-card" data-read={isRead || undefined} data-ad={isAd || undefined}>
      <div className="entry-card__picture">{picture && <Thumbnail url={picture} width={width} />}</div>
      <div className="entry-card__text">
        <div className="entry-card__source">
          {!isRead && !isAd && <UnreadDot />}
          <span className="tl-one-line">{entry.feed?.title}</span>
          {isAd && <Badge>{t('inspiration.adFilter.badgeAd')}</Badge>}
          <time dateTime={entry.published_at}>{formatEntryAge(entry.published_at, 'card')}</time>
          <b aria-hidden>{t('inspiration.viewFullText')}</b>
        </div>
        <div className="entry-card__words">
          <h3 className="tl-few-lines">{entry.title}</h3>
          {summary && <p className="tl-few-lines">{summary}</p>}
        </div>
        <OpenEntry {...props} />
        <Presses {...props} />
      </div>
    </article>
  );
});

export const InspirationEntryRow = memo(function InspirationEntryRow(props: EntryProps) {
  const { entry, isAd, isRead } = props;
  // Needed for the same reason as in the card: it ties the memoized row to the language.
  useTranslation();
  const { picture } = gistOf(entry);
  // Feeds the sign and the column of its own; a missing feed leaves that column empty and gives
  // the sign "?".
  const feedTitle = entry.feed?.title;
  // Where no dot is due an empty element takes its place, and a missing reading time leaves an
  // empty span, so each row has the same number of parts and the columns stay in line.
  return (
    <article className="entry-row" data-read={isRead || undefined} data-ad={isAd || undefined}>
      {isRead || isAd ? <i /> : <UnreadDot />}
      <span className="entry-row__picture">
        {picture ? (
          <Thumbnail url={picture} width={56}>
            <FeedSign title={feedTitle} />
          </Thumbnail>
        ) : (
          <FeedSign title={feedTitle} />
        )}
      </span>
      <div className="entry-row__title">
        <h3 className="tl-one-line" title={entry.title}>
          {entry.title}
        </h3>
        {isAd && <Badge>{t('inspiration.adFilter.badgeAd')}</Badge>}
        <b aria-hidden>{t('inspiration.viewFullText')}</b>
      </div>
      <span className="tl-one-line">{feedTitle}</span>
      <time className="tl-figures" dateTime={entry.published_at}>
        {formatEntryAge(entry.published_at, 'row')}
      </time>
      <span className="tl-figures">
        {entry.reading_time ? t('inspiration.minutesShort', { count: entry.reading_time }) : ''}
      </span>
      <OpenEntry {...props} />
      <Presses {...props} />
    </article>
  );
});

export function UnreadDot() {
  // The dot has no text, so the role and label are what a screen reader gets of it.
  return <i className="tl-dot tl-dot--accent" role="img" aria-label={t('inspiration.dailyReports.unread')} />;
}

/** Lies over all of the card or row. */
function OpenEntry({ entry, isStop, actions }: EntryProps) {
  // The class entry-open is also how the list finds the button to focus when the arrow keys move,
  // so renaming it here alone would break steering. With a tabIndex of -1 the button is skipped by
  // Tab but can still be clicked and focused by code.
  return (
    <button
      type="button"
      className="entry-open"
      aria-label={`${t('inspiration.viewFullText')}: ${entry.title}`}
      tabIndex={isStop ? 0 : -1}
      onClick={() => actions.onViewFull(entry)}
    />
  );
}

function Presses({ entry, isStop, actions }: EntryProps) {
  // Follows the same stop as OpenEntry: Tab passes through the buttons of one article and then
  // leaves the list.
  const tabIndex = isStop ? 0 : -1;
  // The label names what a press will do, so it turns round with the starred state.
  const star = t(entry.starred ? 'inspiration.removeBookmark' : 'inspiration.addBookmark');
  const original = t('inspiration.entryDetail.openOriginal');
  return (
    <div className="entry-actions">
      <Button tabIndex={tabIndex} onClick={() => actions.onCreateProject(entry)}>
        {t('inspiration.createProject')}
      </Button>
      <IconButton
        isOneOfMany
        label={star}
        tabIndex={tabIndex}
        aria-pressed={entry.starred}
        onClick={() => actions.onToggleBookmark(entry.id)}
      >
        <Star size={16} />
      </IconButton>
      <IconButton
        isOneOfMany
        label={original}
        tabIndex={tabIndex}
        onClick={() => actions.onOpenUrl(entry.url)}
      >
        <ExternalLink size={16} />
      </IconButton>
    </div>
  );
}
