/*
 * Lets someone pick stock items, import them into a project and then confirm. Two states carry it:
 * the chosen ids, and an import status for each id that has been tried. What still waits, whether
 * an import runs and whether all is done are worked out from these two on each render. The main
 * button follows from that: it imports while something waits, and confirms once at least one item
 * has arrived and none waits.
 */
import { useState } from 'react';
import type { AskOf } from '../../../../bridge';
import { messageOf } from '../../../../common/errors';
import { useTranslation } from '../../../language';
import { dataOf } from '../../../stores';
import {
  Button,
  Dialog,
  Notice,
  PexelsCard,
  type PexelsItem,
  PublishedMedia,
  pexelsAuthor,
  type StockImportStatus,
} from '../../../widgets';
import { PexelsLink } from './PexelsLink';

interface PexelsPickerModalProps {
  items: readonly PexelsItem[];
  type: 'photo' | 'video';
  /** Without one there is nowhere to import to. */
  projectId?: string;
  onConfirm: (selectedIds: number[]) => void;
  onClose: () => void;
  /**
   * Called after an import that brought at least one item, before anyone confirms.
   */
  onImported?: () => void;
}

/** Photos or films to choose from and to take into the project. */
export function PexelsPickerModal({
  items,
  type,
  projectId,
  onConfirm,
  onClose,
  onImported,
}: PexelsPickerModalProps) {
  const { t } = useTranslation();
  const [selected, setSelected] = useState<readonly number[]>([]);
  // An id without an entry has not been tried yet, or was set back after a failure.
  const [states, setStates] = useState<Readonly<Record<number, StockImportStatus>>>({});
  const [failure, setFailure] = useState<string>();
  // One running download is enough to lock both the selection and the main button.
  const isBusy = Object.values(states).includes('downloading');
  const importedCount = Object.values(states).filter((state) => state === 'done').length;
  // Items with any status drop out. With 1, 2 and 3 selected, 1 done and 2 failed, only 3 waits.
  const waiting = items.filter(({ id }) => selected.includes(id) && !states[id]);
  // Selecting a further item after an import makes this false again, so the button goes back to
  // importing. If every import failed, nothing waits and nothing is done, and the button stays
  // disabled.
  const isDone = importedCount > 0 && waiting.length === 0;

  // A click on a failed item clears its status and leaves it selected, which puts it back among
  // the waiting ones. For other items a click adds or removes the id.
  function toggle(id: number): void {
    if (isBusy) return;
    // One that failed is tried again with the next import.
    if (states[id] === 'error') setStates(({ [id]: _, ...others }) => others);
    else setSelected((now) => (now.includes(id) ? now.filter((one) => one !== id) : [...now, id]));
  }

  // The list of waiting items is the one from the render in which the button was clicked. It stays
  // the same across the await, so the statuses set afterwards reach the same items that were sent.
  async function importSelected(): Promise<void> {
    if (!projectId || waiting.length === 0) return;
    // Merges into the latest statuses, so those of earlier imports are kept. Ids may be strings
    // here, since object keys are strings anyway.
    const mark = (entries: [number | string, StockImportStatus][]) =>
      setStates((before) => ({ ...before, ...Object.fromEntries(entries) }));
    setFailure(undefined);
    mark(waiting.map(({ id }) => [id, 'downloading']));
    try {
      const request = { projectId, items: waiting.map((item) => toImportItem(item, type)) };
      const { imported, failed } = dataOf(
        await appBridge.pexels.import(request),
        t('assets.pexels.importFailed'),
      );
      // The order matters, as the later entry for an id wins. Each item sent is first marked as
      // failed, then those that arrived as done: with 1 and 2 sent and only 2 imported, 1 ends as
      // failed. An item that the answer does not mention counts as failed too.
      mark([
        ...waiting.map(({ id }): [number, StockImportStatus] => [id, 'error']),
        ...imported.map(({ id }): [number | string, StockImportStatus] => [id, 'done']),
      ]);
      // The same reason for several items is told once. Without failures the joined text is empty
      // and becomes undefined, so no notice shows.
      setFailure([...new Set(failed.map(({ error }) => error))].join(' · ') || undefined);
      if (imported.length > 0) onImported?.();
    } catch (error) {
      // When the request as a whole fails, no item may stay at "downloading", or the dialog would
      // remain locked.
      mark(waiting.map(({ id }) => [id, 'error']));
      setFailure(messageOf(error));
    }
  }

  // The import button of a card is hidden unless that item has failed; there it runs the same
  // toggle and so clears the failure.
  return (
    <Dialog
      title={t(`assets.pexels.pickerTitle${type === 'photo' ? 'Photos' : 'Videos'}`, { count: items.length })}
      width={960}
      onClose={onClose}
      footer={
        <>
          <span className="pexels-picker__count">
            {t('assets.pexels.selectedCount', { count: selected.length })} · <PexelsLink />
          </span>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button
            tone="primary"
            disabled={isBusy || (isDone ? false : waiting.length === 0 || !projectId)}
            onClick={() => (isDone ? onConfirm([...selected]) : importSelected())}
          >
            {isDone
              ? t('assets.pexels.confirmImported', { count: importedCount })
              : t('assets.pexels.importCount', { count: waiting.length })}
          </Button>
        </>
      }
    >
      {failure && <Notice tone="danger">{failure}</Notice>}
      <PublishedMedia>
        <div className="pexels-picker">
          {items.map((item) => (
            <PexelsCard
              key={item.id}
              item={item}
              type={type}
              isSelected={selected.includes(item.id)}
              onSelect={toggle}
              onImport={({ id }) => toggle(id)}
              importStatus={states[item.id]}
              hideImport={states[item.id] !== 'error'}
            />
          ))}
        </div>
      </PublishedMedia>
    </Dialog>
  );
}

/**
 * Taken from the request type of the bridge, so a change there shows up here as a type error.
 */
type ImportItem = AskOf<'pexels:import'>['items'][number];

/** The file is named after what it shows; of a film only its author is known. */
export function toImportItem(item: PexelsItem, type: 'photo' | 'video'): ImportItem {
  const author = pexelsAuthor(item);
  // An empty description also ends as "unknown", and not as the author, because the fallback
  // applies to whichever of the two was picked.
  const subject = ('alt' in item ? item.alt : author) || 'unknown';
  // Only unaccented letters, digits and spaces survive: "Red car, Rome" becomes "Red_car_Rome".
  // The cut at 40 comes before the trim, so a space left at the end does not turn into an
  // underscore.
  const name = subject
    .replace(/[^A-Za-z0-9\s]/g, '')
    .slice(0, 40)
    .trim()
    .replace(/\s+/g, '_');
  // A subject with no such letters or digits leaves an empty name, which is dropped: item 12 is
  // then "pexels_12.jpg", without a trailing underscore.
  return {
    id: item.id,
    type,
    downloadUrl: item.downloadUrl,
    fileName: `${['pexels', item.id, name].filter(Boolean).join('_')}.${type === 'photo' ? 'jpg' : 'mp4'}`,
    photographer: author,
  };
}
