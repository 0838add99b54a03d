/*
 * Shows how a batch of uploads stands: a heading with the count of finished files, and a row per
 * file with its name and its percentage, success or error. Everything is derived from `entries` on
 * each render, so nothing here has to be kept in step with the uploads themselves.
 */
import { useTranslation } from '../../language';
import { ProgressBar, RowsInSight } from '../../widgets';
import type { UploadProgressEntry } from './useUploads';

/** The files that are on their way into the library. */
export function UploadProgress({ entries }: { entries: readonly UploadProgressEntry[] }) {
  const { t } = useTranslation();
  const done = entries.filter(({ status }) => status === 'done').length;
  const isRunning = entries.some(({ status }) => status === 'uploading');
  // Used once nothing is uploading. A single finished file is enough for the complete heading;
  // with one done and two failed, the count beside it reads 1/3 and the rows give the errors.
  const outcome = done > 0 ? 'assets.uploadComplete' : 'assets.uploadFailed';
  return (
    <section className="asset-uploads" role="status">
      <header>
        <strong>{t(isRunning ? 'assets.uploadingFiles' : outcome)}</strong>
        <span className="tl-figures">
          {done}/{entries.length}
        </span>
      </header>
      <ul>
        <RowsInSight
          rows={entries}
          keyOf={({ key }) => key}
          height={28}
          active={entries.findIndex(({ status }) => status === 'uploading')}
        >
          {(entry) => (
            <li data-status={entry.status}>
              <span className="tl-one-line" title={entry.fileName}>
                {entry.fileName}
              </span>
              <span className="tl-one-line" title={entry.error}>
                {entry.status === 'done' && t('assets.uploadDone')}
                {entry.status === 'error' && entry.error}
                {entry.status === 'uploading' && `${percentOf(entry)}%`}
              </span>
              {entry.status === 'uploading' && (
                <ProgressBar label={entry.fileName} share={percentOf(entry) / 100} />
              )}
            </li>
          )}
        </RowsInSight>
      </ul>
    </section>
  );
}

/**
 * Gives whole percent: 1 of 3 is 33, and the bar gets 0.33. A total of 0 gives 0 instead of the
 * NaN that 0 / 0 would make.
 */
const percentOf = ({ progress, total }: UploadProgressEntry) =>
  total > 0 ? Math.round((progress / total) * 100) : 0;
