/*
 * Asks for the address of a feed, has its entries fetched for a look, and only then lets it be
 * added. The preview is the switch between the two steps: without one, Enter and the primary
 * button detect; with one, they add. Any edit of the address drops the preview, so what is added
 * is what was shown.
 */
import { useState } from 'react';
import type { AnswerOf } from '../../../../bridge';
import type { FeedPreview } from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { Button, Dialog, TextField } from '../../../widgets';
import { formatPreviewAge, stripHtmlAndTruncate } from '../articles/entryTexts';
import { FEED_EXAMPLE } from './FeedEditDialog';
import { findAddressFault } from './findAddressFault';
import { onEnter } from './onEnter';
import { useSave } from './useSave';
import './feedDialogs.css';

/**
 * The dots that `stripHtmlAndTruncate` puts after a cut come on top of this.
 */
const DESCRIPTION_LENGTH = 100;

interface AddRssSourceDialogProps {
  onPreview: (url: string) => Promise<AnswerOf<'inspiration:getFeedEntries'>>;
  onAdd: (url: string) => Promise<AnswerOf<'inspiration:addFeed'>>;
  onClose: () => void;
}

/** Shows what stands in a feed before it is subscribed to. */
export function AddRssSourceDialog({ onPreview, onAdd, onClose }: AddRssSourceDialogProps) {
  const { t } = useTranslation();
  const [url, setUrl] = useState('');
  // Undefined until a detection succeeds. A feed without entries still yields a preview and can be
  // added.
  const [preview, setPreview] = useState<FeedPreview>();
  // Two separate savers, so that each button shows its own progress and each step keeps its own
  // error. The field shows that of the detection first.
  const detection = useSave();
  const adding = useSave();
  const isBusy = detection.isSaving || adding.isSaving;
  const address = url.trim();

  async function detect() {
    // Enter in the field gets here without the button, so its disabled state alone would not stop
    // a second request.
    if (isBusy) return;
    // The old preview goes before the address is checked, so a faulty address or a failed request
    // leaves nothing to add.
    setPreview(undefined);
    // Otherwise the error of an earlier attempt to add would still stand under the field after a
    // good detection.
    adding.setError(undefined);
    const fault = findAddressFault(address);
    if (fault) return detection.setError(fault);
    const answer = await detection.save(() => onPreview(address), 'inspiration.feedError.discoverFailed');
    if (answer?.data) setPreview(answer.data);
  }

  async function add() {
    // Repeats the conditions of the button for the Enter key.
    if (isBusy || !address || !preview) return;
    // The dialog stays open with its address and preview when adding fails, so it can be tried
    // again.
    if (await adding.save(() => onAdd(address), 'inspiration.addFeedFailed')) onClose();
  }

  return (
    <Dialog
      title={t('inspiration.addRssSource')}
      width={560}
      mustAnswer={url !== ''}
      onClose={onClose}
      footer={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            {t('inspiration.cancel')}
          </Button>
          <Button tone={preview ? 'plain' : 'primary'} disabled={isBusy || !address} onClick={detect}>
            {t(detection.isSaving ? 'inspiration.detecting' : 'inspiration.detect')}
          </Button>
          <Button tone={preview ? 'primary' : 'plain'} disabled={isBusy || !preview} onClick={add}>
            {t(adding.isSaving ? 'inspiration.saving' : 'inspiration.add')}
          </Button>
        </>
      }
    >
      <div className="feed-dialog">
        <TextField
          type="url"
          label={`${t('inspiration.feedUrl')} *`}
          placeholder={FEED_EXAMPLE}
          readOnly={isBusy}
          error={detection.error ?? adding.error}
          value={url}
          onChange={(text) => {
            setUrl(text);
            // Without this, a feed could be added at an address that nobody has looked at.
            setPreview(undefined);
            detection.setError(undefined);
            adding.setError(undefined);
          }}
          onKeyDown={onEnter(preview ? add : detect)}
        />
        {preview && <DetectedFeed {...preview} />}
      </div>
    </Dialog>
  );
}

/**
 * Its status line tells a feed with entries from an empty one; the list is left out for the
 * latter.
 */
function DetectedFeed({ feedTitle, entries }: FeedPreview) {
  const { t } = useTranslation();
  return (
    <section>
      <p className="feed-dialog__status" role="status">
        {t(entries.length > 0 ? 'inspiration.detectSuccess' : 'inspiration.noRecentEntries')}
      </p>
      {feedTitle && <h3>{feedTitle}</h3>}
      {entries.length > 0 && (
        <ul className="feed-dialog__entries">
          <li className="feed-dialog__head">{t('inspiration.recentEntries')}</li>
          {entries.map(({ title, link, pubDate, description }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: feeds repeat their links
            <li key={`${link} ${at}`}>
              <b>{title || '—'}</b>
              {pubDate && <time>{formatPreviewAge(pubDate)}</time>}
              {description && <p>{stripHtmlAndTruncate(description, DESCRIPTION_LENGTH)}</p>}
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
