/*
 * Draws a captioned button for one media slot: a thumbnail when it is filled, a plus sign when it
 * is empty. It keeps no state; the owner passes the slot in and answers the two callbacks. The
 * clearing button lies beside the picking button rather than inside it, so that clearing does not
 * also pick.
 */
import { Plus, X } from 'lucide-react';
import type { QuorvelMediaSlot } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { Thumbnail, Tooltip } from '../../widgets';

interface SlotTileProps {
  /**
   * `null` for an empty place, which has no clearing button, so `onClear` is not called for it.
   */
  slot: QuorvelMediaSlot | null;
  label: string;
  onPick(): void;
  onClear(): void;
}

/** The place for one picture or film. A press chooses another one. */
export function SlotTile({ slot, label, onPick, onClear }: SlotTileProps) {
  const { t } = useTranslation();
  const clear = t('canvas.quorvelStudio.clearSlot');
  return (
    <figure className="slot-tile">
      <figcaption>{label}</figcaption>
      <Tooltip text={slot?.fileName || t('canvas.quorvelStudio.pickFromLibrary')}>
        <button
          type="button"
          className="slot-tile__pick"
          data-empty={!slot || undefined}
          aria-label={slot ? slot.fileName || slot.assetUrl : label}
          onClick={onPick}
        >
          {slot ? <Thumbnail url={slot.assetUrl} width={160} /> : <Plus size={16} />}
        </button>
      </Tooltip>
      {slot && (
        <Tooltip text={clear}>
          <button type="button" className="slot-tile__clear" aria-label={clear} onClick={onClear}>
            <X size={13} />
          </button>
        </Tooltip>
      )}
    </figure>
  );
}
