/*
 * Draws the card of the local speech model from the engine's status and keeps no state of its own.
 * The switch picks one EnvironmentCard: busy while checking or downloading, ready, or absent with
 * an install button. Clicks go out through the callbacks, and the caller passes the next status
 * in.
 */
import { useTranslation } from '../../language';
import type { LocalAsrEngine } from '../../settings';
import { Button } from '../../widgets';
import { EnvironmentCard, PhaseIcon } from './EnvironmentCard';

interface AsrModelCardProps {
  name: string;
  engine: LocalAsrEngine;
  onRecheck: () => void;
  onDownload: () => void;
  onCancel: () => void;
}

/** The model that recognises speech on this machine. */
export function AsrModelCard({ name, engine, onRecheck, onDownload, onCancel }: AsrModelCardProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`onboarding.step1.${key}`);

  switch (engine.status) {
    case 'checking':
      return <EnvironmentCard name={name} sign="busy" state={text('checking')} />;
    case 'ready':
      return (
        <EnvironmentCard
          name={name}
          sign="ready"
          state={`${text('available')} — ${text('asrDesc')}`}
          onRecheck={onRecheck}
        />
      );
    case 'downloading': {
      const { progress } = engine;
      const isExtracting = progress?.phase === 'extracting';
      // A progress of 42 reads "42 MB" with inMegabytes and "42%" without. Before the first report
      // the amount is empty, and the trim below removes a blank left at the end of the label.
      const amount = progress ? `${progress.progress}${progress.inMegabytes ? ' MB' : '%'}` : '';
      const label = isExtracting
        ? text('asrExtracting')
        : t('onboarding.step1.asrDownloading', { progress: amount }).trim();
      // Megabytes and extracting tell no share of the whole, so the bar then gets a label alone;
      // 42 percent becomes a share of 0.42.
      const isMeasured = progress && !isExtracting && !progress.inMegabytes;
      return (
        <EnvironmentCard
          name={name}
          sign="busy"
          state={
            <span className="tl-figures">
              <PhaseIcon>{isExtracting ? '📦' : '⬇️'}</PhaseIcon> {label}
            </span>
          }
          work={{ label, ...(isMeasured && { share: progress.progress / 100 }) }}
          action={
            <Button disabled={!progress} onClick={onCancel}>
              {t('common.cancel')}
            </Button>
          }
        />
      );
    }
    default:
      return (
        <EnvironmentCard
          name={name}
          sign="absent"
          state={engine.status === 'error' ? engine.error : text('notFound')}
          action={<Button onClick={onDownload}>{text('oneClickInstall')}</Button>}
          onRecheck={onRecheck}
        />
      );
  }
}
