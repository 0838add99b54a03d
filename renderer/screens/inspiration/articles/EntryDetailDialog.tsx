/*
 * Shows one article in a dialog, starting from what the list already knows and asking the app for
 * the full entry. Until that arrives the title and facts come from the list's entry, and after a
 * failure its content is shown under a notice. Content that looks like HTML is cleaned and put
 * into the page by hand; other content is drawn as plain text by React.
 */
import { ExternalLink } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { explainFeedError, type InspirationEntry } from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { dataOf, localeOf, useLoaded } from '../../../stores';
import { Button, Dialog, Notice, Waiting } from '../../../widgets';
import { cleanArticle, looksLikeHtml } from './cleanArticle';
import { FeedSign } from './FeedSign';
import '../reading.css';
import './EntryDetailDialog.css';

interface EntryDetailDialogProps {
  /** As the list has it; the whole of it is asked for. */
  entry: InspirationEntry;
  onClose: () => void;
  onOpenUrl: (url: string) => void;
}

/** An article at full length. */
export function EntryDetailDialog({ entry, onClose, onOpenUrl }: EntryDetailDialogProps) {
  const { t, language } = useTranslation();
  // dataOf is given the translated message for a failed request; whatever error comes of it is
  // read again by explainFailure.
  const loaded = useLoaded(entry.id, async () =>
    dataOf(
      await appBridge.inspiration.getEntry({ entryId: entry.id }),
      t('inspiration.entryDetail.loadFailed'),
    ),
  );
  // Falls back to the list's entry both while loading and after a failure, so the header and the
  // footer button work from the first draw.
  const shown = loaded.state === 'ready' ? loaded.value : entry;
  // Content of nothing but white space becomes empty here and leads to the "no content" line.
  const content = (shown.content ?? '').trim();
  // A missing reading time counts as 0, which drops that fact from the line below.
  const minutes = shown.reading_time ?? 0;
  // filter(Boolean) removes a missing author, an empty date and the false left by zero minutes, so
  // that join puts no stray dots between the facts.
  const facts = [
    formatEntryPublishedAt(shown.published_at, localeOf(language)),
    shown.author,
    minutes > 0 && t('inspiration.entryDetail.readingTime', { minutes }),
  ].filter(Boolean);

  return (
    <Dialog
      isFlush
      className="article-dialog"
      onClose={onClose}
      title={
        <>
          <FeedSign title={shown.feed?.title} />
          <span className="tl-one-line">{shown.feed?.title}</span>
        </>
      }
      footer={
        <Button onClick={() => onOpenUrl(shown.url)}>
          <ExternalLink size={16} />
          {t('inspiration.entryDetail.openOriginal')}
        </Button>
      }
    >
      {/* It has the focus, so that the arrow keys and Space read on. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text that scrolls must be reached by keys */}
      <div className="article-dialog__scroll" data-first="true" tabIndex={0}>
        <h2 className="reading-title">{shown.title}</h2>
        <p className="reading-facts">{facts.join(' · ')}</p>
        {loaded.state === 'loading' ? (
          <Waiting className="article-dialog__wait">{t('common.loading')}</Waiting>
        ) : (
          <>
            {loaded.state === 'failed' && <Notice tone="danger">{explainFailure(loaded.error, t)}</Notice>}
            {content ? (
              <ArticleText content={content} url={shown.url} />
            ) : (
              <p className="reading-facts">{t('inspiration.entryDetail.noContent')}</p>
            )}
          </>
        )}
      </div>
    </Dialog>
  );
}

function ArticleText({ content, url }: { content: string; url: string }) {
  const box = useRef<HTMLElement>(null);
  const isHtml = looksLikeHtml(content);
  // A layout effect fills the element before the browser paints, so no empty article flashes up.
  // React is given no children for this element and so does not touch the nodes put in here. The
  // article's url is passed along because relative links and pictures are resolved against it.
  useLayoutEffect(() => {
    if (isHtml) box.current?.replaceChildren(cleanArticle(content, url));
  }, [content, url, isHtml]);
  if (isHtml) return <article ref={box} className="tl-markdown reading" />;
  // Given as a child, the text is escaped by React: a "<" in it stays a character.
  return <article className="tl-markdown reading article-dialog__plain">{content}</article>;
}

/**
 * Something thrown that is no Error is explained as an empty message. Where the explanation comes
 * back empty, the general text steps in.
 */
function explainFailure(error: unknown, t: (key: string) => string): string {
  return (
    explainFeedError(error instanceof Error ? error.message : '', t) ||
    t('inspiration.entryDetail.loadFailed')
  );
}

/** The text itself where it is no date. */
export function formatEntryPublishedAt(publishedAt: string, locale: string): string {
  // An unreadable date does not throw here but has NaN as its time; formatting it would show
  // "Invalid Date", so the feed's own text is returned.
  const date = new Date(publishedAt);
  return Number.isNaN(date.getTime())
    ? publishedAt
    : date.toLocaleString(locale, { dateStyle: 'short', timeStyle: 'short' });
}
