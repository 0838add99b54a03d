import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useState } from 'react';
import { t } from '../language';
import { IconButton } from './Button';
import { joinClassNames } from './joinClassNames';
import { rememberPlace } from './rememberPlace';
import './Dialog.css';

interface DialogProps {
  title: ReactNode;
  /** A line under the title. */
  subtitle?: string;
  /** Escape, the backdrop and the corner button; without it the dialog can only be left by its own buttons. */
  onClose?: () => void;
  /** Escape and the backdrop do not close it, so that nobody leaves it by accident. */
  mustAnswer?: boolean;
  /** In place of closing it, while something in it is to be left first. */
  onEscape?: () => void;
  width?: number;
  /** Stands beside the button that closes the dialog. */
  actions?: ReactNode;
  /** What is shown reaches the edges: pictures and films. */
  isFlush?: boolean;
  className?: string;
  children?: ReactNode;
  footer?: ReactNode;
}

/** A modal dialog, open while it is mounted. */
export function Dialog({
  title,
  subtitle,
  onClose,
  mustAnswer,
  onEscape,
  width,
  actions,
  isFlush,
  className,
  children,
  footer,
}: DialogProps) {
  const [opener] = useState(findOpener);
  const [goBack] = useState(() => rememberPlace(opener));
  useEffect(() => ignoreSecondPress, []);
  return (
    <Radix.Root open onOpenChange={(open) => !open && !mustAnswer && onClose?.()}>
      <Radix.Portal>
        <Radix.Overlay className="tl-dialog__scrim">
          <Radix.Content
            className={joinClassNames('tl-dialog', isFlush && 'tl-dialog--flush', className)}
            aria-describedby={undefined}
            onOpenAutoFocus={focusFirstField}
            onCloseAutoFocus={goBack}
            // Escape also drops a Chinese word that is being composed, which is no wish to leave.
            onEscapeKeyDown={(event) => {
              if (event.isComposing || onEscape) event.preventDefault();
              if (!event.isComposing) onEscape?.();
            }}
            // One that came by itself may meet a key that was meant for something else.
            onKeyDown={opener instanceof HTMLButtonElement ? doMainAction : undefined}
            style={width ? ({ '--tl-dialog-width': `${width}px` } as CSSProperties) : undefined}
          >
            <div className="tl-dialog__head">
              <div>
                <Radix.Title className="tl-dialog__title">{title}</Radix.Title>
                {subtitle && <p className="tl-dialog__text">{subtitle}</p>}
              </div>
              {actions}
              {onClose && (
                <IconButton label={t('common.close')} onClick={onClose}>
                  <X size={16} />
                </IconButton>
              )}
            </div>
            <div className="tl-dialog__body">{children}</div>
            {footer && <footer className="tl-dialog__foot">{footer}</footer>}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** A dialog begins with what is marked for it, its first field or its first choice, and without one with itself: not with the button that leaves it. */
function focusFirstField(event: Event): void {
  event.preventDefault();
  const dialog = event.target as HTMLElement;
  const first =
    dialog.querySelector<HTMLElement>(
      '[data-first="true"], input:not([hidden], [type="range"]), textarea, [role="radio"]',
    ) ?? dialog;
  // Of several choices it is the one that holds.
  const chosen = first.closest('[role="radiogroup"]')?.querySelector<HTMLElement>('[aria-checked="true"]');
  (chosen ?? first).focus();
}

/** Enter, where nothing in the dialog has the focus. The press that opened it, held a little longer, answers nothing. */
function doMainAction(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return;
  event.currentTarget
    .querySelector<HTMLElement>('.tl-dialog__foot .tl-button--primary:not([disabled])')
    ?.click();
}

/** The second half of a double click that closed a dialog is not meant for what lay behind it. */
function ignoreSecondPress(): void {
  const kinds = ['mousedown', 'click', 'dblclick'] as const;
  const judge = (event: MouseEvent) => {
    if (event.detail > 1) {
      event.stopPropagation();
      event.preventDefault();
      return;
    }
    // Another press has begun.
    for (const kind of kinds) window.removeEventListener(kind, judge, true);
  };
  for (const kind of kinds) window.addEventListener(kind, judge, true);
}

/** Where the focus goes back to. The entry of a menu is gone by then, the button of the menu is not. */
function findOpener(): HTMLElement | null {
  const focused = document.activeElement as HTMLElement | null;
  const menu = focused?.closest('[role="menu"]');
  return menu ? document.getElementById(menu.getAttribute('aria-labelledby') ?? '') : focused;
}
