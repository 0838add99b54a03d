/*
 * Wraps the children in a Radix dialog that stays open while it is rendered; Escape or a press
 * outside only calls `onClose`, and the parent has to take it away.
 */
import { Dialog as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { useTranslation } from '../language';

/** The modal frame of the wizard, which brings its own head and buttons. */
export function CreateProjectDialog({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const { t } = useTranslation();
  // The hidden title gives the dialog its name for screen readers, as the visible heading belongs
  // to the children.
  return (
    <Radix.Root open onOpenChange={(open) => !open && onClose()}>
      <Radix.Portal>
        <Radix.Overlay className="tl-dialog__scrim">
          <Radix.Content className="tl-dialog create-project-dialog" aria-describedby={undefined}>
            <Radix.Title className="tl-visually-hidden">{t('projects.createProject')}</Radix.Title>
            {children}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}
