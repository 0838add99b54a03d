/*
 * Draws the tiles of a row of pictures: one shows a thumbnail with buttons to view and remove it,
 * the other is a button for adding. The pictures themselves belong to the caller, which hears of
 * removing and adding through callbacks. The only state kept here is whether the large view is
 * open.
 */
import { Eye, Plus, X } from 'lucide-react';
import { useState } from 'react';
import { nameOfAddress } from '../../../common/paths';
import { useTranslation } from '../../language';
import { joinClassNames, Thumbnail, Tooltip } from '../../widgets';
import { MediaPreviewDialog } from '../stock/MediaPreviewDialog';
import './PictureSlot.css';

interface PictureSlotProps {
  url: string;
  /** What the picture is for. */
  caption?: string;
  /**
   * Without it, the tile has no remove button.
   */
  onRemove?(): void;
  removeLabel?: string;
  /**
   * Asks for a thumbnail 328 wide instead of 74, besides the class for the larger tile.
   */
  isLarge?: boolean;
}

/** A picture that something is made from. It can be seen whole, and taken away. */
export function PictureSlot(props: PictureSlotProps) {
  const { t } = useTranslation();
  const { url, caption, onRemove, removeLabel = t('common.remove'), isLarge } = props;
  // The dialog is mounted only while this is true, so each viewing starts with a fresh one.
  const [isViewed, setViewed] = useState(false);
  return (
    <figure className={joinClassNames('picture-slot', isLarge && 'picture-slot--large')}>
      {caption && <figcaption className="tl-one-line">{caption}</figcaption>}
      <div className="picture-slot__picture">
        <Thumbnail url={url} width={isLarge ? 328 : 74} alt={caption} />
        <Tooltip text={t('assets.viewOriginal')}>
          <button type="button" aria-label={t('assets.viewOriginal')} onClick={() => setViewed(true)}>
            <Eye size={13} />
          </button>
        </Tooltip>
        {onRemove && (
          <Tooltip text={removeLabel}>
            <button type="button" aria-label={removeLabel} onClick={onRemove}>
              <X size={13} />
            </button>
          </Tooltip>
        )}
      </div>
      {isViewed && (
        <MediaPreviewDialog
          src={url}
          name={url.startsWith('asset://') ? nameOfAddress(url) : 'image'}
          isVideo={false}
          onClose={() => setViewed(false)}
        />
      )}
    </figure>
  );
}

interface AddPictureProps {
  /**
   * Also the tooltip and the accessible name of the button; a refusal takes its place in the
   * tooltip only.
   */
  label: string;
  /** The label stands over it, as over the pictures. */
  hasCaption?: boolean;
  /** Why none can be added. */
  refusal?: string;
  onAdd(): void;
}

/** The place for one more, at the end of the pictures. */
export function AddPicture({ label, hasCaption, refusal, onAdd }: AddPictureProps) {
  // A disabled button gets no pointer events. The span around it does, so the tooltip can still
  // tell why nothing can be added.
  return (
    <figure className="picture-slot">
      {hasCaption && <figcaption className="tl-one-line">{label}</figcaption>}
      <Tooltip text={refusal ?? label}>
        <span>
          <button
            type="button"
            className="picture-slot__add"
            aria-label={label}
            disabled={refusal !== undefined}
            onClick={onAdd}
          >
            <Plus size={16} />
          </button>
        </span>
      </Tooltip>
    </figure>
  );
}
