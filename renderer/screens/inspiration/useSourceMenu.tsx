/*
 * Holds the state behind the context menu of categories and feeds: which source it is aimed at,
 * which dialog is open, which rows have a request running and what was refused last. The menu
 * entries are built anew on each render from the source aimed at. Choosing one either opens a
 * dialog or sends a request through a shared helper, which marks the row as busy and keeps a
 * refusal for display beneath it. Rows are known by a string made of kind and id, which ties
 * requests, busy marks and refusals together.
 */
import { Check, Pencil, Plus, RefreshCw, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { IpcResult } from '../../../bridge';
import { explainFeedError, type InspirationCategory, type InspirationFeed } from '../../../common/feeds';
import { t } from '../../language';
import type { MenuEntry } from '../../widgets';
import type { InspirationFeedState } from './useInspirationFeed';

export type Source =
  | { kind: 'category'; category: InspirationCategory }
  | { kind: 'feed'; feed: InspirationFeed }
  | { kind: 'blank' };

/**
 * Carries what the dialog needs, so it does not depend on where the menu is aimed later. A new
 * feed may come with the category it was started from.
 */
export type SourceDialog =
  | { kind: 'newCategory' }
  | { kind: 'renameCategory'; category: InspirationCategory }
  | { kind: 'newFeed'; categoryId?: number }
  | { kind: 'editFeed'; feed: InspirationFeed }
  | { kind: 'addRss' }
  | { kind: 'delete'; source: Exclude<Source, { kind: 'blank' }> };

/** What the menu of the sources can do, what is on its way, and what was refused. */
export function useSourceMenu(feed: InspirationFeedState, onPlaced: (categoryId?: number) => void) {
  // Blank stands for no particular source, and then the menu offers just the creation of a
  // category or a feed.
  const [source, aim] = useState<Source>({ kind: 'blank' });
  const [dialog, openDialog] = useState<SourceDialog>();
  // A list and not a set, because one row can have several requests running at once.
  const [busy, setBusy] = useState<readonly string[]>([]);
  // One refusal is kept for the whole menu, so a press on another row clears it too.
  const [refused, setRefused] = useState<{ row: string; text: string }>();

  /** Says under the row what was refused, until the next press. */
  async function press(row: string, actionKey: string, request: () => Promise<IpcResult>) {
    setRefused(undefined);
    setBusy((rows) => [...rows, row]);
    const answer = await request();
    // Removes a single mark: with "feed 4" listed twice, the first answer leaves one, and the row
    // stays busy until the second. The updater form is needed because other requests may have
    // changed the list during the wait.
    setBusy((rows) => rows.toSpliced(rows.indexOf(row), 1));
    if (answer.success) return;
    const reason = explainFeedError(answer.error, t);
    setRefused({ row, text: t('inspiration.refused', { action: t(actionKey), reason }) });
  }

  // Does the deletion itself, without asking; the menu entry merely opens the delete dialog for
  // the source.
  function remove(gone: Exclude<Source, { kind: 'blank' }>) {
    const request =
      gone.kind === 'category'
        ? () => feed.deleteCategory(gone.category.id)
        : () => feed.deleteFeed(gone.feed.id);
    return press(rowOf(gone), 'inspiration.delete', request);
  }

  function entriesOf(): MenuEntry[] {
    const entry = (labelKey: string, icon: React.ReactNode, onSelect: () => void): MenuEntry => ({
      label: t(labelKey),
      icon,
      onSelect,
    });
    const plus = <Plus size={16} />;
    if (source.kind === 'blank') {
      return [
        entry('inspiration.createCategory', plus, () => openDialog({ kind: 'newCategory' })),
        entry('inspiration.addFeed', plus, () => openDialog({ kind: 'newFeed' })),
      ];
    }
    const row = rowOf(source);
    const isCategory = source.kind === 'category';
    const { id } = isCategory ? source.category : source.feed;
    // Wrapped in functions so that nothing is sent while the menu is being built, only when the
    // entry is chosen.
    const refresh = () => (isCategory ? feed.refreshCategory(id) : feed.refreshFeed(id));
    const markRead = () => (isCategory ? feed.markCategoryAsRead(id) : feed.markFeedAsRead(id));
    return [
      entry(isCategory ? 'inspiration.rename' : 'inspiration.edit', <Pencil size={16} />, () =>
        openDialog(
          isCategory
            ? { kind: 'renameCategory', category: source.category }
            : { kind: 'editFeed', feed: source.feed },
        ),
      ),
      {
        label: t('inspiration.delete'),
        icon: <Trash2 size={16} />,
        danger: true,
        onSelect: () => openDialog({ kind: 'delete', source }),
      },
      'separator',
      entry('inspiration.refresh', <RefreshCw size={16} />, () => press(row, 'inspiration.refresh', refresh)),
      entry('inspiration.markAllRead', <Check size={16} />, () =>
        press(row, 'inspiration.markAllRead', markRead),
      ),
      ...(isCategory
        ? ([
            'separator',
            entry('inspiration.addFeedToCategory', plus, () =>
              openDialog({ kind: 'newFeed', categoryId: id }),
            ),
          ] as const)
        : []),
    ];
  }

  return {
    entries: entriesOf(),
    aim,
    dialog,
    closeDialog: () => openDialog(undefined),
    addSource: () => openDialog({ kind: 'addRss' }),
    remove,
    /** What was refused has been read by whoever goes on. */
    forget: () => setRefused(undefined),
    onPlaced,
    // Expects the row in the form that rowOf makes, such as "category 3"; the same holds for
    // refusedAt, which gives nothing to draw for other rows.
    isBusy: (row: string) => busy.includes(row),
    refusedAt: (row: string) =>
      refused?.row === row && (
        <p className="reader-nav__error" role="alert">
          {refused.text}
        </p>
      ),
  };
}
export type SourceMenu = ReturnType<typeof useSourceMenu>;

/**
 * The kind is part of the key because a category and a feed may share a number: "category 3" and
 * "feed 3" must not share marks.
 */
function rowOf(source: Exclude<Source, { kind: 'blank' }>): string {
  return source.kind === 'category' ? `category ${source.category.id}` : `feed ${source.feed.id}`;
}
