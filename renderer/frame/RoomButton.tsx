import type { ButtonHTMLAttributes, Ref } from 'react';
import { joinClassNames, Tooltip } from '../widgets';

interface RoomButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  label: string;
  /** The button shows its label, so that no tooltip needs to. */
  showsLabel?: boolean;
  /** What the tooltip tells instead of the label. */
  hint?: string;
  ref?: Ref<HTMLButtonElement>;
}

/** The entry to a room, in whatever shape its place gives it. */
export function RoomButton({ label, showsLabel, hint, ...rest }: RoomButtonProps) {
  return (
    <Tooltip text={hint ?? (showsLabel ? '' : label)}>
      <button type="button" aria-label={label} {...rest} />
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
