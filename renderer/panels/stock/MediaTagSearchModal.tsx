/*
 * Lets the user pick one result of a stock search for a keyword and import it under a given node.
 * The tab and the keyword drive the search, its results go to the grid, and the grid hands back
 * the id of the chosen one. Confirming turns that result into an item for addStockMedia; the
 * dialog then closes on success and stays open with a message on failure.
 */
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import { HASHTAG_MEDIA_TABS } from '../../../common/prompts';
import { useTranslation } from '../../language';
import { addStockMedia, type StockMediaTab, toStockMediaItem } from '../../stores';
import { Button, Dialog, Notice, Tabs } from '../../widgets';
import { StockMediaGrid, useStockSearch } from './StockMediaGrid';
import './MediaTagSearchModal.css';

interface MediaTagSearchModalProps {
  /** Without its "#". */
  keyword: string;
  /** The node that the chosen picture or film will hang under. */
  parentNodeId: string;
  onClose: () => void;
}

/** Pictures and films for a hashtag of a prompt; one comes into the project and onto the canvas. */
export function MediaTagSearchModal({ keyword, parentNodeId, onClose }: MediaTagSearchModalProps) {
  const { t } = useTranslation();
  const [tab, setTab] = useState<StockMediaTab>('pexels-photo');
  const results = useStockSearch(tab, keyword);
  // Kept as a string, since the ids of the results may be numbers; the lookup below converts them
  // likewise.
  const [chosen, setChosen] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  // Looked up in the current results at each render, so there is nothing to confirm while a search
  // is loading or has failed.
  const found = results.state === 'ready' ? results.value.find(({ id }) => String(id) === chosen) : undefined;

  async function use() {
    if (!found) return;
    setBusy(true);
    setFailure(undefined);
    try {
      // A failure can come in two ways, as an entry in `failed` or as an exception, and both end
      // in the same notice. With a single item the first entry tells all.
      const { failed } = await addStockMedia({
        items: [toStockMediaItem(tab, found)],
        parentId: parentNodeId,
      });
      // Success leaves isBusy set, so the button cannot start a second import while the dialog
      // goes away.
      if (!failed[0]) return onClose();
      setFailure(failed[0].error);
    } catch (error) {
      setFailure(messageOf(error, t('canvas.hashtag.importError')));
    }
    setBusy(false);
  }

  return (
    <Dialog
      title={t('canvas.hashtag.title')}
      subtitle={t('canvas.hashtag.subtitle', { keyword })}
      width={860}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" disabled={!found || isBusy} onClick={() => void use()}>
            {t(isBusy ? 'canvas.hashtag.importing' : 'canvas.hashtag.confirm')}
          </Button>
        </>
      }
    >
      <div className="media-tag-search">
        <Tabs
          label={t('canvas.hashtag.title')}
          value={tab}
          onChange={(next) => {
            setTab(next);
            // An id belongs to the source it was found in, and the old message to an import from
            // there, so neither is carried over to another tab.
            setChosen(undefined);
            setFailure(undefined);
          }}
          tabs={HASHTAG_MEDIA_TABS.map(({ id, labelKey }) => ({ value: id, label: t(labelKey) }))}
        />
        {failure && <Notice tone="danger">{failure}</Notice>}
        <StockMediaGrid
          tab={tab}
          results={results}
          selected={new Set(chosen ? [chosen] : [])}
          onChoose={setChosen}
        />
      </div>
    </Dialog>
  );
}
