/*
 * Lets the user browse the sound catalog, hear entries, add them to the project and manage his
 * own. `useSfxCatalog` holds query, category, page and preview; this panel adds the state of its
 * dialogs, of each import and of the last failure. Two kinds of import meet here: `add` takes a
 * catalog entry into the project and reports to the parent, while `JianyingSfxImportDialog` adds
 * to the catalog, which is then reloaded. Editing and deleting also end in a reload, so the rows
 * come from the catalog again rather than being patched here.
 */
import { Download } from 'lucide-react';
import { useState } from 'react';
import { messageOf } from '../../../../common/errors';
import type { SfxCatalogEntry, UserSfxMetadata } from '../../../../common/sounds';
import { useTranslation } from '../../../language';
import { SfxPages, SfxRow, type SfxRowStatus, useSfxCatalog } from '../../../panels';
import {
  deleteUserSfxEntry,
  importSfxCatalog,
  listJianyingSfxCache,
  updateUserSfxEntry,
  useLoaded,
} from '../../../stores';
import {
  Button,
  DeleteDialog,
  Dialog,
  EmptyState,
  Notice,
  SearchField,
  Spinner,
  Tabs,
  useFailureTold,
} from '../../../widgets';
import { useReplaceQuestion } from '../useReplaceQuestion';
import { JianyingSfxImportDialog } from './JianyingSfxImportDialog';
import { UserSfxForm } from './UserSfxForm';
import './sounds.css';

interface SfxPanelProps {
  /** The project that takes what is chosen. */
  projectId: string;
  /**
   * Called after a sound has reached the project, not after changes to the catalog itself.
   */
  onAssetImported: () => void;
}

/** The sound library, to hear and to take sounds from, and to which the user adds his own. */
export function SfxPanel({ projectId, onAssetImported }: SfxPanelProps) {
  const { t } = useTranslation();
  const catalog = useSfxCatalog();
  const { query, category, categories, shown, isLoading, pageCount, preview } = catalog;
  const cache = useLoaded('cache', listJianyingSfxCache);
  // True once the listing has loaded, succeeded and named at least one root. While it loads or
  // after it fails, the import button is disabled with an explanation as its title. Roots are
  // counted, not files, so the dialog can still open on an empty list.
  const hasCache = cache.state === 'ready' && cache.value.success && cache.value.roots.length > 0;
  const [isImporting, setImporting] = useState(false);
  const [edited, setEdited] = useState<SfxCatalogEntry>();
  const [deleted, setDeleted] = useState<SfxCatalogEntry>();
  const [failure, setFailure] = useState<string>();
  const tellFailure = useFailureTold(setFailure);
  // The import status of each entry by its id. An entry that has not been added since the panel
  // mounted has no status here.
  const [statuses, setStatuses] = useState<Readonly<Record<string, SfxRowStatus>>>({});
  const { mayReplace, question } = useReplaceQuestion();

  // Tries without overwriting first and asks the user just when the project already has the sound,
  // then repeats the call with `overwrite: true`.
  async function add({ id: entryId, name }: SfxCatalogEntry): Promise<void> {
    // Updates from the previous map instead of the rendered one, because several imports can run
    // at once and each must keep the statuses of the others.
    const tell = (status: SfxRowStatus) => setStatuses((others) => ({ ...others, [entryId]: status }));
    tell('importing');
    setFailure(undefined);
    try {
      let answer = await importSfxCatalog({ entryId, projectId, overwrite: false });
      if (!answer.success && answer.code === 'ALREADY_EXISTS') {
        // Declining is not a failure: the row goes back to idle, no message appears and the parent
        // is not told.
        if (!(await mayReplace([name]))) return tell('idle');
        answer = await importSfxCatalog({ entryId, projectId, overwrite: true });
      }
      // Checks whichever answer came last, the first or the repeated one. Throwing sends a refusal
      // down the same path as a rejected call, so the row's status and the message are set in one
      // place.
      if (!answer.success) throw new Error(answer.error);
      tell('done');
      onAssetImported();
    } catch (error) {
      tell('error');
      // The name is put in front because imports can overlap and the panel has one notice for all
      // of them.
      tellFailure(`${name}: ${messageOf(error, t('common.error'))}`);
    }
  }

  // Reloads the catalog just after a successful deletion; on a failure the list stays as it was
  // and the reason appears above it.
  async function remove({ id }: SfxCatalogEntry): Promise<void> {
    setFailure(undefined);
    try {
      const answer = await deleteUserSfxEntry(id);
      if (!answer.success) throw new Error(answer.error);
      catalog.reload();
    } catch (error) {
      setFailure(messageOf(error, t('common.error')));
    }
  }

  // No result has arrived yet, so there is nothing to draw but a spinner, or the failure with a
  // way to retry. Once `shown` is set, a later load keeps the list in place and is told through
  // the text in the head and `aria-busy`.
  if (!shown) {
    if (isLoading) return <Spinner label={t('common.loading')} />;
    return (
      <EmptyState
        title={catalog.failure ?? t('assets.loadFailed')}
        action={<Button onClick={catalog.reload}>{t('common.retry')}</Button>}
      />
    );
  }
  // A failure of an action in this panel goes before one of the catalog.
  const reason = failure ?? catalog.failure;
  return (
    <div className="sfx-panel">
      <header className="sfx-panel__head">
        <SearchField label={t('assets.sfx.searchPlaceholder')} value={query} onChange={catalog.setQuery} />
        <span className="tl-figures" role="status">
          {isLoading ? t('common.loading') : t('assets.sfx.resultCount', { count: shown.total })}
        </span>
        <Button
          disabled={!hasCache}
          title={hasCache ? undefined : t('assets.sfx.importFromJianyingDisabled')}
          onClick={() => setImporting(true)}
        >
          <Download size={16} />
          {t('assets.sfx.importFromJianying')}
        </Button>
      </header>
      <div className="sfx-panel__categories">
        <Tabs
          label={t('assets.filterByType')}
          value={category}
          onChange={catalog.setCategory}
          tabs={categories}
        />
      </div>
      {reason && <Notice tone="danger">{reason}</Notice>}
      <div className="sfx-panel__list" aria-busy={isLoading}>
        {shown.entries.length === 0 && <NoSounds isSearch={query.trim() !== '' || shown.total > 0} />}
        {shown.entries.map((entry) => (
          <SfxRow
            key={entry.id}
            entry={entry}
            status={statuses[entry.id]}
            isPlaying={preview.playingId === entry.id}
            hasFailed={preview.failedIds.includes(entry.id)}
            onPlayToggle={({ id, previewUrl }) => preview.toggle(id, previewUrl)}
            onImport={(chosen) => void add(chosen)}
            onEdit={setEdited}
            onDelete={setDeleted}
          />
        ))}
      </div>
      {pageCount > 1 && (
        <footer className="sfx-panel__foot">
          <SfxPages catalog={catalog} />
        </footer>
      )}
      {isImporting && (
        <JianyingSfxImportDialog open onClose={() => setImporting(false)} onImported={catalog.reload} />
      )}
      {edited && <EditDialog entry={edited} onClose={() => setEdited(undefined)} onSaved={catalog.reload} />}
      {deleted && (
        <DeleteDialog
          title={t('fileTree.deleteConfirmTitle', { name: deleted.name })}
          onClose={() => setDeleted(undefined)}
          onDelete={() => void remove(deleted)}
        >
          {t('assets.sfx.deleteUserEntryConfirm')}
        </DeleteDialog>
      )}
      {question}
    </div>
  );
}

/**
 * Tells a search without hits from an empty catalog; only the latter gets the hint. The caller
 * counts it as a search when the trimmed query has text, or when the total is above zero although
 * no entries are listed.
 */
function NoSounds({ isSearch }: { isSearch: boolean }) {
  const { t } = useTranslation();
  if (isSearch) return <EmptyState title={t('assets.sfx.noResults')} />;
  return <EmptyState title={t('assets.sfx.emptyCatalog')} text={t('assets.sfx.emptyCatalogHint')} />;
}

/**
 * `onSaved` is called before `onClose`, and neither after a failed save. `onClose` also serves for
 * cancelling.
 */
interface EditDialogProps {
  entry: SfxCatalogEntry;
  onClose: () => void;
  onSaved: () => void;
}

/** Changes what is said of a sound of the user's own. */
function EditDialog({ entry, onClose, onSaved }: EditDialogProps) {
  const { t } = useTranslation();
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState<string>();

  // A refused update is thrown and caught here, so it is shown like a rejected call and the dialog
  // stays open with the user's input. The flag is cleared at the end in both cases, which lets him
  // submit again.
  async function save(metadata: UserSfxMetadata): Promise<void> {
    setSaving(true);
    setFailure(undefined);
    try {
      const answer = await updateUserSfxEntry({ entryId: entry.id, metadata });
      if (!answer.success) throw new Error(answer.error);
      onSaved();
      onClose();
    } catch (error) {
      setFailure(messageOf(error, t('common.saveFailed')));
    }
    setSaving(false);
  }
  return (
    <Dialog title={t('assets.sfx.editUserEntry')} width={560} mustAnswer onClose={onClose}>
      {failure && <Notice tone="danger">{failure}</Notice>}
      <UserSfxForm
        mode="edit"
        initial={entry}
        submitting={isSaving}
        onCancel={onClose}
        onSubmit={(metadata) => void save(metadata)}
      />
    </Dialog>
  );
}
