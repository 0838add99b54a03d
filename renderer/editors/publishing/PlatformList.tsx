/*
 * Shows the platforms of the publications store as checkboxes with their sign-in state. The chosen
 * ids belong to the caller: they come in as targets, and a click sends a new list out through
 * onChange. The sign-in check writes to no state here; its progress and result are read back from
 * the store.
 */
import { RefreshCw } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from '../../language';
import { useBrowserMcpDisconnected } from '../../stores';
import { Button, Checkbox, Dot, FieldGroup, IconButton } from '../../widgets';
import { usePublications } from './usePublications';

interface PlatformListProps {
  targets: readonly string[];
  disabled: boolean;
  /**
   * Gets the whole new list, not the one id that changed, so the caller can store it as it is.
   */
  onChange: (targets: string[]) => void;
}

/** Where the article can go: the platforms on which the user is signed in, in his own browser. */
export function PlatformList({ targets, disabled, onChange }: PlatformListProps) {
  const { t } = useTranslation();
  const platforms = usePublications((state) => state.platforms);
  const isChecking = usePublications((state) => state.isCheckingSignIn);
  const { checkSignIn } = usePublications.getState();
  // The effect below runs on a flip in either direction, so the sign-in is checked when the
  // browser goes away as well as when it returns.
  const isAway = useBrowserMcpDisconnected();
  // Once when the page opens, and again when the way to the browser stands.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => void checkSignIn(), [isAway]);
  // "Select all" replaces the targets with these ids. A target that was signed out since is
  // dropped by it: with a and b chosen and only a and c signed in, the result is a and c.
  const signedIn = platforms.filter(({ loggedIn }) => loggedIn);

  return (
    <FieldGroup label={t('pipeline.platformPicker')}>
      <div className="publish__row">
        <Button
          disabled={disabled || signedIn.length === 0}
          onClick={() => onChange(signedIn.map(({ id }) => id))}
        >
          {t('pipeline.selectAll')}
        </Button>
        <IconButton
          label={t('publishing.refreshSignIn')}
          disabled={isChecking}
          onClick={() => void checkSignIn()}
        >
          <RefreshCw size={16} />
        </IconButton>
      </div>
      {platforms.length === 0 && (
        <p className="publish__hint" role="status">
          {t(isChecking ? 'publishing.checkingSignIn' : 'publishing.noPlatforms')}
        </p>
      )}
      <ul className="publish__platforms">
        {platforms.map(({ id, name, loggedIn }) => {
          // Decides both the tick and the way out: a signed-out platform can be unticked, but once
          // unticked its box is disabled until the user signs in again.
          const isChosen = targets.includes(id);
          return (
            <li key={id}>
              <Checkbox
                label={name}
                checked={isChosen}
                // One that was signed out since can be given up.
                disabled={disabled || !(loggedIn || isChosen)}
                onChange={() =>
                  onChange(isChosen ? targets.filter((target) => target !== id) : [...targets, id])
                }
              />
              <span>
                <Dot tone={loggedIn ? 'success' : 'plain'} />
                {t(loggedIn ? 'platform.loggedIn' : 'platform.loggedOut')}
              </span>
            </li>
          );
        })}
      </ul>
    </FieldGroup>
  );
}
