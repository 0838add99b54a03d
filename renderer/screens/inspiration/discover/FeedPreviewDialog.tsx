/*
 * Loads the current entries of one feed when it opens and lists them with a shortened description,
 * author and age. `useLoaded` carries the request through its loading, failed and ready states,
 * and each state has its own part of the dialog. Nothing is stored or subscribed to here; a click
 * on an entry opens its link outside the app.
 */
import { explainFeedError } from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { dataOf, openExternal, useLoaded } from '../../../stores';
import { Dialog, Waiting } from '../../../widgets';
import { formatPreviewAge, stripHtmlAndTruncate } from '../articles/entryTexts';

const ENTRIES = 20;
const DESCRIPTION_LENGTH = 120;

/** What stands in a recommended feed now. */
export function FeedPreviewDialog(props: { feedUrl: string; feedTitle: string; onClose: () => void }) {
  const { feedUrl, feedTitle, onClose } = props;
  const { t } = useTranslation();
  // Used twice: handed to `dataOf` for a failed answer, and shown when `explainFeedError` comes
  // back with an empty text.
  const failed = t('inspiration.discover.previewError');
  const loaded = useLoaded(feedUrl, async () =>
    dataOf(await appBridge.inspiration.getFeedEntries({ feedUrl, limit: ENTRIES }), failed),
  );
  // Empty during loading and after a failure, so the list can be drawn without a check. The
  // message for a feed with no entries therefore has to test for `ready` too, or it would show
  // while loading.
  const entries = loaded.state === 'ready' ? loaded.value.entries : [];

  return (
    <Dialog title={feedTitle} subtitle={feedUrl} width={640} onClose={onClose}>
      {loaded.state === 'loading' && (
        <Waiting className="discover-wait">{t('inspiration.discover.previewLoading')}</Waiting>
      )}
      {loaded.state === 'failed' && (
        <p className="discover-wait" role="alert">
          {explainFeedError(loaded.error instanceof Error ? loaded.error.message : '', t) || failed}
        </p>
      )}
      {loaded.state === 'ready' && entries.length === 0 && (
        <p className="discover-wait">{t('inspiration.discover.noEntries')}</p>
      )}
      <ul className="preview-entries">
        {entries.map(({ title, link, description, author, pubDate }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: feeds repeat their links
          <li key={`${link} ${at}`}>
            <button type="button" title={link} onClick={() => openExternal(link)}>
              {title || t('inspiration.untitled')}
            </button>
            {description && <p>{stripHtmlAndTruncate(description, DESCRIPTION_LENGTH)}</p>}
            <small>{[author, formatPreviewAge(pubDate ?? '')].filter(Boolean).join(' · ')}</small>
          </li>
        ))}
      </ul>
    </Dialog>
  );
}
