import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { Button, Notice, Spinner } from '../../widgets';
import { buildStorageSlices, formatPercent, type StorageItem } from './storageShares';

interface CleanupCardProps {
  title: string;
  /** How much there is to win. */
  summary?: string;
  isBusy: boolean;
  /** Why the last press did nothing. */
  error: string | null;
  note?: string;
  /** The presses; a card without any has nothing to clean. */
  actions?: ReactNode;
  children: ReactNode;
}

/** What may go of a part of the disk. */
export function CleanupCard({ title, summary, isBusy, error, note, actions, children }: CleanupCardProps) {
  return (
    <section className="storage-cleanup tl-card" aria-label={title} aria-busy={isBusy || undefined}>
      <header>
        <h3>{title}</h3>
        {summary && <span>{summary}</span>}
      </header>
      {children}
      {note && <p>{note}</p>}
      {error && (
        <Notice tone="danger">
          <span>{error}</span>
        </Notice>
      )}
      {actions && <footer>{actions}</footer>}
    </section>
  );
}

/** Turns while its clean-up runs. */
export function CleanupButton(props: {
  label: string;
  runningLabel: string;
  isRunning: boolean;
  disabled?: boolean;
  onClick: () => void;
}) {
  const { label, runningLabel, isRunning, disabled, onClick } = props;
  return (
    <Button size="large" disabled={isRunning || disabled} onClick={onClick}>
      {isRunning && <Spinner />}
      {isRunning ? runningLabel : label}
    </Button>
  );
}

/** More names than these say nothing any more. */
const MOST_NAMES = 30;

/** One bar of shares with their names. They need not fill it: `total` is that of all there is. */
export function StorageBar(props: { items: readonly StorageItem[]; total: number; empty: string }) {
  const { t } = useTranslation();
  const shares = buildStorageSlices(props.items, props.total || undefined);
  if (shares.length === 0) return <p>{props.empty}</p>;
  const hidden = shares.length - MOST_NAMES;
  return (
    <>
      <div className="storage-bar">
        {shares.map(({ id, percent, colour }) => (
          <i key={id} style={{ width: `${percent}%`, background: colour }} />
        ))}
      </div>
      <ul className="storage-shares">
        {shares.slice(0, MOST_NAMES).map(({ id, label, percent, colour }) => (
          <li key={id}>
            <i style={{ background: colour }} />
            <span className="tl-one-line" title={label}>
              {label}
            </span>
            {formatPercent(percent)}
          </li>
        ))}
        {hidden > 0 && <li>{t('settings.memory.storage.zeravurarus.moreProjects', { count: hidden })}</li>}
      </ul>
    </>
  );
}
