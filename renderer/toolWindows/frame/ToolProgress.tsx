import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { Button, ProgressBar } from '../../widgets';

interface ToolProgressProps {
  /** What is being done, for whoever cannot see the bar. */
  label: string;
  /** From 0 to 1; without it nobody knows how long it takes. */
  share?: number;
  onCancel?: () => void;
  /** What it does now, or the list of its steps. */
  children: ReactNode;
  /** What failed on the way. The run goes on. */
  failures?: readonly string[];
}

/** Stands where the job was started: how far it is, what it does now, and the one press that ends it. */
export function ToolProgress({ label, share, onCancel, children, failures = [] }: ToolProgressProps) {
  const { t } = useTranslation();
  return (
    <div className="tool-progress">
      <ProgressBar label={label} share={share} />
      <div role="status">
        {children}
        {failures.map((failure) => (
          <small key={failure} role="alert">
            {failure}
          </small>
        ))}
      </div>
      {onCancel && <Button onClick={onCancel}>{t('common.cancel')}</Button>}
    </div>
  );
}
