/*
 * Shows a searchable dialog in which each row switches one file of the project between attached
 * and not attached. useAttachable asks the bridge for assets and stage documents together and
 * merges them into one sorted list, which the picker then filters by the query. What is attached
 * belongs to the caller: a click only calls onAdd or onRemove, and the mark on the row follows
 * from the attachments prop.
 */
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { episodeOf } from '../../../common/project';
import { useTranslation } from '../../language';
import { type ChatAttachment, useEpisodeOfFile, usePlace } from '../../stores';
import { Dialog, Input, Notice, RowsInSight, Spinner, Thumbnail } from '../../widgets';
import {
  assetToAttachment,
  attachmentKindBadge,
  formatAttachmentSize,
  stageDocumentToAttachment,
} from './attachments';
import './AttachmentPicker.css';

/** Of `.attachment-picker__file`. */
const ROW_HEIGHT = 56;

/**
 * onAdd and onRemove leave the dialog open, so that several files can be chosen; closing it is up
 * to onClose.
 */
interface AttachmentPickerProps {
  projectId: string;
  attachments: readonly ChatAttachment[];
  onAdd: (attachment: ChatAttachment) => void;
  onRemove: (id: string) => void;
  onClose: () => void;
}

/** Attaches files of the project, several in one visit: its assets, and what the stages have written. */
export function AttachmentPicker({
  projectId,
  attachments,
  onAdd,
  onRemove,
  onClose,
}: AttachmentPickerProps) {
  const { t, language } = useTranslation();
  const [query, setQuery] = useState('');
  const episodeOfFile = useEpisodeOfFile();
  const { options, error } = useAttachable(projectId);
  const wanted = query.trim().toLowerCase();
  // Stays undefined until the options have come, which shows the spinner; an empty array means
  // that nothing matches and shows the note instead. The query is trimmed and both sides are
  // lower-cased, so " Shot " finds "shot-01.png".
  const found = options?.filter(({ name }) => name.toLowerCase().includes(wanted));

  /** A file that the pipeline bar has attached goes by another id. */
  const attachedAs = ({ id, path }: ChatAttachment) =>
    attachments.find((attached) => attached.id === id || attached.path === path);

  // Stage documents are made without a size, so they show their date; an asset of 1536 bytes shows
  // "1.5 KB".
  function sizeOrDate({ source, size, createdAt = '' }: ChatAttachment): string {
    if (source === 'asset-library') return formatAttachmentSize(size);
    const date = new Date(createdAt);
    // An unreadable date has NaN as its time, and would otherwise be shown as "Invalid Date".
    return Number.isNaN(date.getTime()) ? '' : date.toLocaleDateString(language);
  }

  return (
    <Dialog
      title={t('chat.attachment.pickerTitle')}
      subtitle={t('chat.attachment.pickerDesc')}
      width={560}
      onClose={onClose}
    >
      <div className="attachment-picker">
        <Input
          type="search"
          placeholder={t('chat.attachment.searchPlaceholder')}
          aria-label={t('chat.attachment.searchPlaceholder')}
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        {error && <Notice tone="danger">{error || t('chat.attachment.loadError')}</Notice>}
        {!found && !error && (
          <p className="attachment-picker__note">
            <Spinner /> {t('chat.attachment.loading')}
          </p>
        )}
        {found?.length === 0 && <p className="attachment-picker__note">{t('chat.attachment.empty')}</p>}
        <div className="attachment-picker__files">
          <RowsInSight rows={found ?? []} keyOf={({ id }) => id} height={ROW_HEIGHT}>
            {(option) => {
              // Removal has to use the id of this attached entry, not that of the option: when the
              // two were matched by path, their ids can differ.
              const attached = attachedAs(option);
              const { name, path, kind } = option;
              const badge = attachmentKindBadge(kind);
              return (
                <button
                  type="button"
                  className="attachment-picker__file"
                  aria-pressed={attached !== undefined}
                  onClick={() => (attached ? onRemove(attached.id) : onAdd(option))}
                >
                  <span className="attachment-picker__picture">
                    {kind === 'image' ? (
                      <Thumbnail url={toProjectAssetUrl(projectId, { name, path, type: 'image' })} width={56}>
                        {badge}
                      </Thumbnail>
                    ) : (
                      badge
                    )}
                  </span>
                  <span className="attachment-picker__name">
                    <span className="tl-one-line">{name}</span>
                    <small className="tl-figures tl-one-line">
                      {[badge, sizeOrDate(option), episodeOfFile(path)].filter(Boolean).join(' · ')}
                    </small>
                  </span>
                  <span className="attachment-picker__state">
                    {attached && <Check size={14} />}
                    {t(attached ? 'chat.attachment.added' : 'chat.attachment.add')}
                  </span>
                </button>
              );
            }}
          </RowsInSight>
        </div>
      </div>
    </Dialog>
  );
}

/** All that can be attached, by name. What cannot be listed leaves the rest. */
function useAttachable(projectId: string) {
  // The stage documents are asked for by episode, so a move to another episode loads the list
  // again.
  const episodeId = episodeOf(usePlace());
  // Neither field is set while the first answer is awaited. Each setState replaces the whole
  // object, so options and error are never there together.
  const [state, setState] = useState<{ options?: ChatAttachment[]; error?: string }>({});
  useEffect(() => {
    let isShown = true;
    // A rejected call of either kind ends in the error branch and no list. An answer without
    // success only leaves out its own half.
    Promise.all([
      appBridge.asset.list({ projectId }),
      appBridge.pipeline.listStageDocuments({ projectId, episodeId }),
    ]).then(
      ([assets, documents]) => {
        const files: readonly ProjectAsset[] = assets.success ? assets.data : [];
        // assetToAttachment gives undefined for types that cannot be attached, and the empty array
        // in its place makes flatMap drop them. Names are compared in lower case, so "Plan.md" and
        // "plan.md" tie and their paths decide, which keeps the order steady.
        const options = [
          ...(documents.success ? documents.data : []).map(stageDocumentToAttachment),
          ...files.flatMap((asset) => assetToAttachment(asset) ?? []),
        ].sort(
          (a, b) => a.name.toLowerCase().localeCompare(b.name.toLowerCase()) || a.path.localeCompare(b.path),
        );
        // An answer that comes after the dialog has closed, or after project or episode have
        // changed, is dropped, so it cannot overwrite the newer list.
        if (isShown) setState({ options });
      },
      (error) => isShown && setState({ error: messageOf(error) }),
    );
    return () => {
      isShown = false;
    };
  }, [projectId, episodeId]);
  return state;
}
