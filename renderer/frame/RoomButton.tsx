import type { ButtonHTMLAttributes, Ref } from 'react';
import { useTranslation } from '../language';
import { isRoomClosed } from '../stores';
import { joinClassNames, Tooltip } from '../widgets';

interface RoomButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  room: string;
  label: string;
  /** The button shows its label, so that no tooltip needs to. */
  showsLabel?: boolean;
  /** What the tooltip tells instead of the label. */
  hint?: string;
  ref?: Ref<HTMLButtonElement>;
}

/**
 * The entry to a room. One that leads to a closed room does nothing and says why; it stays reachable, so that
 * keyboards and screen readers learn the reason too.
 */
export function RoomButton({ room, label, showsLabel, hint, onClick, ...rest }: RoomButtonProps) {
  const { t } = useTranslation();
  const isClosed = isRoomClosed(room);
  const text = isClosed ? `${label} · ${t('rooms.notYet')}` : label;
  return (
    <Tooltip text={isClosed ? text : (hint ?? (showsLabel ? '' : label))}>
      <button
        type="button"
        aria-label={text}
        aria-disabled={isClosed || undefined}
        onClick={isClosed ? undefined : onClick}
        {...rest}
      />
    </Tooltip>
  );
}

/** The same for an entry that shows only an icon. */
export function RoomIconButton({ className, ...rest }: RoomButtonProps) {
  return (
    <RoomButton
      className={joinClassNames('tl-button tl-button--quiet tl-button--icon', className)}
      {...rest}
    />
  );
}
