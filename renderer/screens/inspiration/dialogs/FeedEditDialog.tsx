/*
 * Collects the address, title and category of a feed and hands them to the caller as one record.
 * For a new feed, the server can first be asked which feeds it finds at the address: a single one
 * is taken at once, several are listed to pick from. This step is optional, since confirming needs
 * only an address without a fault. When editing, the address is read-only and only title and
 * category can change.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import type { IpcResult } from '../../../../bridge';
import type { DiscoveredSubscription, InspirationCategory } from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { Badge, Button, Dialog, FieldGroup, Select, TextField } from '../../../widgets';
import { findAddressFault } from './findAddressFault';
import { onEnter } from './onEnter';
import { useSave } from './useSave';
import './feedDialogs.css';

export const FEED_EXAMPLE = 'https://example.com/feed.xml';

/**
 * What `onConfirm` receives. No category and a blank title are both passed as undefined.
 */
export interface FeedRecord {
  feed_url: string;
  category_id?: number;
  title?: string;
}

interface FeedEditDialogProps {
  mode: 'create' | 'edit';
  categories: InspirationCategory[];
  initialData?: Partial<FeedRecord>;
  onConfirm: (feed: FeedRecord) => Promise<IpcResult<unknown>>;
  onDiscover: (url: string) => Promise<IpcResult<DiscoveredSubscription[]>>;
  onClose: () => void;
}

/** Subscribes to a feed, or changes the title and category of one. */
export function FeedEditDialog(props: FeedEditDialogProps) {
  const { mode, categories, initialData = {}, onConfirm, onDiscover, onClose } = props;
  const { t } = useTranslation();
  // Kept from the first render, so that `isChanged` compares with what the dialog opened with,
  // even if the parent passes a new `initialData` later.
  const [initial] = useState({
    url: initialData.feed_url ?? '',
    title: initialData.title ?? '',
    categoryId: initialData.category_id,
  });
  const [url, setUrl] = useState(initial.url);
  const [title, setTitle] = useState(initial.title);
  // The select works with strings: 7 is shown as "7" and turned back by `Number`, while undefined
  // stands as the empty option.
  const [categoryId, setCategoryId] = useState(initial.categoryId);
  /** What the server has found at the address; one of them is taken. */
  const [found, setFound] = useState<DiscoveredSubscription[]>([]);
  // Set only by `choose` and dropped by any edit of the address, so the preview below never
  // describes a different one.
  const [chosen, setChosen] = useState<DiscoveredSubscription>();
  const { isSaving, error, setError, save } = useSave();
  // Apart from the saver above, so that each button has its own progress label; `isBusy` joins the
  // two and keeps them from running at once.
  const discovery = useSave();
  const isDiscovering = discovery.isSaving;
  const message = error ?? discovery.error;
  const address = url.trim();
  const isBusy = isSaving || isDiscovering;

  // Drops all that was learned about the former address, errors of both savers included.
  function clear() {
    setError(undefined);
    discovery.setError(undefined);
    setChosen(undefined);
    setFound([]);
  }

  // Sets the address directly, without the field's `onChange`, which would clear the choice again.
  // The title field stays as it is; the title found is only shown in the preview.
  function choose(feed: DiscoveredSubscription) {
    setChosen(feed);
    setUrl(feed.url);
    setFound([]);
  }

  async function discover() {
    if (isBusy) return;
    // Must come before the check, or it would wipe the fault that the check reports.
    clear();
    const fault = findAddressFault(address);
    if (fault) return setError(fault);
    const answer = await discovery.save(() => onDiscover(address), 'inspiration.feedError.discoverFailed');
    // Without an answer there is nothing to evaluate; going on would report that no feeds were
    // found.
    if (!answer) return;
    // No feed gives an error, one is chosen right away, and two or more are offered as a list,
    // which also widens the dialog.
    const [first, ...others] = answer.data ?? [];
    if (!first) setError(t('inspiration.feedError.noFeedsFound'));
    else if (others.length === 0) choose(first);
    else setFound([first, ...others]);
  }

  async function confirm() {
    // Enter in either text field calls this too, past the disabled button.
    if (isBusy) return;
    const fault = findAddressFault(address);
    if (fault) return setError(fault);
    // A title of spaces only becomes undefined. The address is the trimmed one, which is also what
    // was checked.
    const feed = { feed_url: address, category_id: categoryId, title: title.trim() || undefined };
    // Closes only on success; otherwise the input stays for another attempt.
    if (await save(() => onConfirm(feed), 'inspiration.addFeedFailed')) onClose();
  }

  const isNew = mode === 'create';
  // Compares the raw texts, so a mere added space counts as a change.
  const isChanged = url !== initial.url || title !== initial.title || categoryId !== initial.categoryId;
  return (
    <Dialog
      title={t(isNew ? 'inspiration.addFeed' : 'inspiration.editFeed')}
      width={found.length > 0 ? 560 : 480}
      mustAnswer={isChanged || isBusy}
      onClose={onClose}
      footer={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            {t('inspiration.cancel')}
          </Button>
          {isNew && !chosen && found.length === 0 && (
            <Button disabled={isBusy || !address} onClick={discover}>
              {t(isDiscovering ? 'inspiration.discovering' : 'inspiration.previewValidate')}
            </Button>
          )}
          <Button tone="primary" disabled={isBusy || !address} onClick={confirm}>
            {t(isSaving ? 'inspiration.saving' : isNew ? 'inspiration.add' : 'inspiration.save')}
          </Button>
        </>
      }
    >
      <div className="feed-dialog">
        <TextField
          type="url"
          label={`${t('inspiration.feedUrl')} *`}
          placeholder={FEED_EXAMPLE}
          readOnly={!isNew || isBusy}
          error={message}
          value={url}
          onChange={(text) => {
            setUrl(text);
            // Results and errors belong to the address before the edit. Clearing also brings back
            // the button for discovery, which is hidden while feeds are listed or one is chosen.
            clear();
          }}
          onKeyDown={onEnter(confirm)}
        />
        {found.length > 0 && (
          <FieldGroup label={t('inspiration.foundMultipleFeeds')}>
            <ul className="feed-dialog__list">
              {found.map((feed) => (
                <li key={feed.url}>
                  <button type="button" className="feed-dialog__found" onClick={() => choose(feed)}>
                    <Badge>{feed.type}</Badge>
                    <span className="tl-one-line">{feed.title}</span>
                    <small className="tl-one-line">{feed.url}</small>
                  </button>
                </li>
              ))}
            </ul>
          </FieldGroup>
        )}
        {chosen && (
          <div className="feed-dialog__preview" role="status">
            <p>
              <Check size={16} />
              {t('inspiration.feedPreviewSuccess')}
            </p>
            <dl>
              <dt>{t('inspiration.feedTitle')}</dt>
              <dd>{chosen.title}</dd>
              <dt>{t('inspiration.feedUrl')}</dt>
              <dd>{chosen.url}</dd>
            </dl>
          </div>
        )}
        {categories.length > 0 && (
          <FieldGroup label={t('inspiration.category')}>
            <Select
              label={t('inspiration.category')}
              value={String(categoryId ?? '')}
              options={[
                { value: '', label: t('inspiration.noCategory') },
                ...categories.map((category) => ({ value: String(category.id), label: category.title })),
              ]}
              onChange={(id) => setCategoryId(id ? Number(id) : undefined)}
            />
          </FieldGroup>
        )}
        <TextField
          label={t('inspiration.feedTitle')}
          placeholder={t('inspiration.feedTitlePlaceholder')}
          hint={t('inspiration.feedTitleHint')}
          value={title}
          onChange={setTitle}
          onKeyDown={onEnter(confirm)}
        />
      </div>
    </Dialog>
  );
}
