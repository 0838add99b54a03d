/*
 * Shows one program as checking, installing, found or missing, tested in that order, so that an
 * earlier case hides the later ones. The caller owns the check and the installation and passes
 * their results in; the card picks sign, text and buttons from them.
 */
import type { DependencyStatus } from '../../../bridge';
import { useTranslation } from '../../language';
import { openExternal } from '../../stores';
import { Button } from '../../widgets';
import { EnvironmentCard, PhaseIcon } from './EnvironmentCard';
import { INSTALL_PHASE_ICONS, type InstallProgress, MANUAL_DOWNLOAD_LINKS } from './environmentStep';

interface DependencyCardProps {
  name: string;
  /** None before the first answer. */
  result?: DependencyStatus;
  checking: boolean;
  installing?: boolean;
  installProgress?: InstallProgress;
  installable?: boolean;
  onInstall?: () => void;
  onRecheck: () => void;
}

/** A program that rendering needs. */
export function DependencyCard({
  name,
  result,
  checking,
  installing = false,
  installProgress,
  installable = true,
  onInstall,
  onRecheck,
}: DependencyCardProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`onboarding.step1.${key}`);
  // A result that has not come yet counts as checking, so "not found" does not flash up before the
  // first answer, and the code below can read result.available.
  if (checking || !result) return <EnvironmentCard name={name} sign="busy" state={text('checking')} />;

  const canInstall = installable && !result.available;
  // The name has to equal a key of the table to the letter; any other name finds no link, and the
  // guide button stays away.
  const link = Object.entries(MANUAL_DOWNLOAD_LINKS).find(([program]) => program === name)?.[1];

  if (installing) {
    // One text serves as the state and as the label of the bar. Until the first progress arrives
    // it is the general one, beside the icon of 'connecting'.
    const message = installProgress?.message ?? text('installing');
    return (
      <EnvironmentCard
        name={name}
        sign="busy"
        state={
          <>
            <PhaseIcon>{INSTALL_PHASE_ICONS[installProgress?.phase ?? 'connecting'] ?? '⏳'}</PhaseIcon>{' '}
            {message}
          </>
        }
        work={{ label: message }}
        action={canInstall && <Button disabled>{text('installing')}</Button>}
      />
    );
  }
  if (result.available) {
    // Without a version the second entry is empty and the filter drops it, so no blank trails
    // behind the word; "6.1" is shown as "v6.1".
    const state = [text(result.bundled ? 'bundled' : 'available'), result.version && `v${result.version}`];
    return (
      <EnvironmentCard
        name={name}
        sign="ready"
        state={state.filter(Boolean).join(' ')}
        onRecheck={onRecheck}
      />
    );
  }
  return (
    <EnvironmentCard
      name={name}
      sign="broken"
      state={text('notFound')}
      action={
        <>
          {link && (
            <Button tone="quiet" onClick={() => openExternal(link)}>
              {text('installGuide')} →
            </Button>
          )}
          {canInstall && <Button onClick={onInstall}>{text('oneClickInstall')}</Button>}
        </>
      }
      onRecheck={onRecheck}
    />
  );
}
