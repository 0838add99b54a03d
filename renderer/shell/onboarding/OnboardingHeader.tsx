import { X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';

/** The same in both steps: where one is, and the way out. */
export function OnboardingHeader({ step, onClose }: { step: 1 | 2; onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <header className="tl-dialog__head">
      <p className="onboarding-step-count tl-figures">
        {t('onboarding.step', { current: String(step), total: '2' })}
      </p>
      <IconButton label={t('common.close')} onClick={onClose}>
        <X size={16} />
      </IconButton>
    </header>
  );
}

/** For the panels of the introduction: Enter leads on, and nobody leaves it by a stray click. */
export const panelProps = {
  'aria-describedby': undefined,
  onOpenAutoFocus(event: Event) {
    event.preventDefault();
    (event.target as HTMLElement).querySelector<HTMLElement>('[data-first]')?.focus();
  },
  onInteractOutside: (event: Event) => event.preventDefault(),
  // Escape also drops a Chinese word that is being composed, which is no wish to leave.
  onEscapeKeyDown: (event: globalThis.KeyboardEvent) => event.isComposing && event.preventDefault(),
  /** A press that is held a little longer does not lead through all of it. */
  onKeyDown: (event: KeyboardEvent) => event.key === 'Enter' && event.repeat && event.preventDefault(),
};
