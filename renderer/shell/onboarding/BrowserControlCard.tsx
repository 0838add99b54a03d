/*
 * Turns the state of the browser connection into one of three cards: busy while checking, ready
 * when connected, otherwise absent with a hint and a way to the tutorial. It holds no state:
 * rechecks and clicks go to the caller.
 */
import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { EnvironmentCard } from './EnvironmentCard';
import type { BrowserControlState } from './useBrowserControlState';

interface BrowserControlCardProps {
  status: BrowserControlState;
  onRecheck: () => void;
  onOpenTutorial: () => void;
}

/** The way to the user's own browser. */
export function BrowserControlCard({ status, onRecheck, onOpenTutorial }: BrowserControlCardProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`onboarding.step1.${key}`);
  const name = text('browserControlName');
  if (status === 'checking') return <EnvironmentCard name={name} sign="busy" state={text('checking')} />;
  if (status === 'connected') {
    return (
      <EnvironmentCard
        name={name}
        sign="ready"
        state={text('browserControlConnected')}
        onRecheck={onRecheck}
      />
    );
  }
  // Any state but the two above ends here. The sign is 'absent', not 'broken', because the studio
  // counts a missing connection as nothing wrong.
  return (
    <EnvironmentCard
      name={name}
      sign="absent"
      state={text('browserControlNotConnected')}
      hint={text('browserControlDesc')}
      action={<Button onClick={onOpenTutorial}>{text('browserControlSetupGuide')} →</Button>}
      onRecheck={onRecheck}
    />
  );
}
