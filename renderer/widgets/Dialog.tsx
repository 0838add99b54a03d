import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import type { CSSProperties, ReactNode } from 'react';
import { t } from '../language';
import { IconButton } from './Button';

interface DialogProps {
  title: string;
  /** Escape, the backdrop and the corner button; without it the dialog can only be left by its own buttons. */
  onClose?: () => void;
  width?: number;
  children?: ReactNode;
  footer?: ReactNode;
}

/** A modal dialog, open while it is mounted. */
export function Dialog({ title, onClose, width, children, footer }: DialogProps) {
  return (
    <Radix.Root open onOpenChange={(open) => !open && onClose?.()}>
      <Radix.Portal>
        <Radix.Overlay className="tl-dialog__scrim">
          <Radix.Content
            className="tl-dialog"
            aria-describedby={undefined}
            style={width ? ({ '--tl-dialog-width': `${width}px` } as CSSProperties) : undefined}
          >
            <header className="tl-dialog__head">
              <Radix.Title className="tl-dialog__title">{title}</Radix.Title>
              {onClose && (
                <IconButton label={t('common.close')} onClick={onClose}>
                  <X size={16} />
                </IconButton>
              )}
            </header>
            <div className="tl-dialog__body">{children}</div>
            {footer && <footer className="tl-dialog__foot">{footer}</footer>}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}
