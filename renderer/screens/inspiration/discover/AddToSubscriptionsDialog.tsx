/*
 * Takes one recommended feed, lets the user pick a category and sends both to the app bridge as a
 * new subscription. The request goes through `useSave`, which keeps the busy flag and the error
 * text, so a refusal is shown in the dialog while it stays open. The dialog never closes itself:
 * it tells the parent through `onSuccess` or `onClose`. A signed-out user gets a button that leads
 * to the account page in place of the one that adds.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { DiscoverFeed, InspirationCategory } from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { Button, Dialog, FieldGroup, Notice, Select } from '../../../widgets';
import { useSave } from '../dialogs/useSave';
import { FeedIcon } from './FeedIcon';

interface AddToSubscriptionsDialogProps {
  feed: DiscoverFeed;
  categories: InspirationCategory[];
  isSignedOut: boolean;
  onClose: () => void;
  onSuccess: () => void;
}

/** Asks where a recommended feed shall go. */
export function AddToSubscriptionsDialog(props: AddToSubscriptionsDialogProps) {
  const { feed, categories, isSignedOut, onClose, onSuccess } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Stays undefined until the user picks, so the default below is worked out anew on each render
  // and not fixed at mount.
  const [chosen, setCategoryId] = useState<number>();
  // They may come only now.
  const categoryId = chosen ?? categories[0]?.id;
  const { isSaving, error, save } = useSave();

  async function add() {
    // Compares with undefined and not for truth, so an id of 0 would pass. It also narrows the
    // type to a number for the request below.
    if (categoryId === undefined || isSaving) return;
    const request = () => appBridge.inspiration.addFeed({ feedUrl: feed.url, categoryId });
    // `save` answers an object on success and undefined on failure, so a success counts even if
    // its data is empty.
    if (await save(request, 'inspiration.discover.addFailed')) onSuccess();
  }

  return (
    <Dialog
      title={t('inspiration.discover.addToSubscriptions')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          {isSignedOut ? (
            <Button tone="primary" onClick={() => navigate('/account')}>
              {t('account.goToLogin')}
            </Button>
          ) : (
            <Button tone="primary" disabled={isSaving || categoryId === undefined} onClick={add}>
              {t(isSaving ? 'common.loading' : 'inspiration.discover.add')}
            </Button>
          )}
        </>
      }
    >
      <div className="discover-add">
        <FeedIcon feed={feed} />
        <b className="tl-one-line">{feed.title}</b>
        <small className="tl-one-line" title={feed.url}>
          {feed.url}
        </small>
      </div>
      <FieldGroup label={t('inspiration.discover.selectCategory')}>
        <Select
          label={t('inspiration.discover.selectCategory')}
          value={categoryId === undefined ? undefined : String(categoryId)}
          options={categories.map(({ id, title }) => ({ value: String(id), label: title }))}
          onChange={(id) => setCategoryId(Number(id))}
        />
      </FieldGroup>
      {isSignedOut && <Notice>{t('inspiration.failures.signedOut')}</Notice>}
      {error && <Notice tone="danger">{error}</Notice>}
    </Dialog>
  );
}
