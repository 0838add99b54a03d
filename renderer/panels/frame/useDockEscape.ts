import { isEditableTarget, useEscape } from '../../widgets';

/** Escape in a dock: whoever types leaves the field first. */
export function useDockEscape(leave: () => void): void {
  useEscape(() => {
    const { activeElement } = document;
    if (isEditableTarget(activeElement)) (activeElement as HTMLElement).blur();
    else leave();
  });
}
