/*
 * Lists attachments as cards, each with a picture or a badge, its name, where it comes from and,
 * if the caller allows it, a button to remove it. The component keeps no state: a click hands the
 * attachment to onRemove, and the card goes when the caller passes a shorter list. The source
 * label arrives as stored English text and is turned into a translation key by sourceKey.
 */
import { X } from 'lucide-react';
import { toProjectAssetUrl } from '../../../common/assets';
import { getPipelineStages } from '../../../common/pipeline';
import { useTranslation } from '../../language';
import type { MessageAttachment } from '../../stores';
import { Thumbnail } from '../../widgets';
import { attachmentKindBadge } from './attachments';
import './AttachmentCards.css';

/**
 * The type parameter hands onRemove the same type that the caller put into the list, not just a
 * MessageAttachment.
 */
interface AttachmentCardsProps<Attachment> {
  label: string;
  /**
   * Paths must differ within the list, since the path is the React key of a card.
   */
  attachments: readonly Attachment[];
  /** Without it a picture shows as its badge. */
  projectId?: string | null;
  /**
   * Without it the cards are for reading only and have no button.
   */
  onRemove?: (attachment: Attachment) => void;
}

/** Attached files: a picture is shown as a picture, only other files need a name to be known by. */
export function AttachmentCards<Attachment extends MessageAttachment>(
  props: AttachmentCardsProps<Attachment>,
) {
  const { t } = useTranslation();
  const { label, attachments, projectId, onRemove } = props;
  // With no attachments not even the labelled list is rendered.
  if (attachments.length === 0) return null;
  return (
    <ul className="attachment-cards" aria-label={label}>
      {attachments.map((attachment) => {
        const { name, path, kind, sourceLabel } = attachment;
        // Used in one of two places: inside the Thumbnail as its child, or alone for other files
        // and for pictures without a project.
        const badge = <span className="attachment-card__badge">{attachmentKindBadge(kind)}</span>;
        return (
          <li key={path} className="attachment-card" title={path}>
            {kind === 'image' && projectId ? (
              <span className="attachment-card__picture">
                <Thumbnail
                  whole
                  url={toProjectAssetUrl(projectId, { name, path, type: 'image' })}
                  width={114}
                  alt=""
                >
                  {badge}
                </Thumbnail>
              </span>
            ) : (
              badge
            )}
            <span className="attachment-card__name">
              <span className="tl-one-line">{name}</span>
              {sourceLabel && <small className="tl-one-line">{t(sourceKey(sourceLabel), sourceLabel)}</small>}
            </span>
            {onRemove && (
              <button
                type="button"
                className="chip-remove"
                aria-label={t('chat.attachment.removeLabel', { name })}
                onClick={() => onRemove(attachment)}
              >
                <X size={12} />
              </button>
            )}
          </li>
        );
      })}
    </ul>
  );
}

/** What the agents read is English: the stage, or the library, by its name in the message. */
function sourceKey(sourceLabel: string): string {
  // The same words that assetToAttachment writes as sourceLabel: change them in both places or the
  // label loses its translation.
  if (sourceLabel === 'File library') return 'chat.attachment.fileLibrary';
  // A stage document carries its stageName as label, which has to equal a stepName exactly to find
  // the key.
  return getPipelineStages().find(({ stepName }) => stepName === sourceLabel)?.labelKey ?? '';
}
