/*
 * Shows the program's version as a button that looks for an update, with three outcomes: the
 * update dialog, a toast that all is up to date, or a toast that the check failed. Apart from the
 * click, a dot appears when the project store already knows a newer version under the silent
 * policy. It opens the same dialog without asking again.
 */
import { useRef, useState } from 'react';
import { version } from '../../../package.json';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { findNewestVersion, useProjectStore } from '../../stores';
import { Tooltip, useToastStore } from '../../widgets';
import { StatusDot } from '../StatusDot';

/** The version of the program; a click looks for a newer one. The dot says that there is one. */
export function VersionButton() {
  const { t } = useTranslation();
  const [isChecking, setChecking] = useState(false);
  // A ref changes at once, while isChecking waits for the next drawing. Two clicks in quick
  // succession would both see the old state, so the ref guards the request and the state only
  // shows it.
  const isAsked = useRef(false);
  const hasQuietUpdate = useProjectStore((state) => state.updatePolicy === 'silent' && !!state.latestVersion);
  const latestVersion = useProjectStore((state) => state.latestVersion);

  async function check() {
    // Without the hosted service the answer is given here, and no request is made.
    if (!hasHostedService()) {
      useToastStore.getState().addToast({ message: t('about.noUpdates'), tone: 'accent' });
      return;
    }
    if (isAsked.current) return;
    isAsked.current = true;
    setChecking(true);
    const found = await findNewestVersion();
    isAsked.current = false;
    setChecking(false);
    if (found) {
      const { setUpdateInfo, setShowUpdateDialog } = useProjectStore.getState();
      // Stored before the dialog is opened, so that the dialog has the version to show.
      setUpdateInfo(found);
      setShowUpdateDialog(true);
    } else {
      // null means the check went through and found nothing newer; any other empty result counts
      // as a failed check.
      const isNewest = found === null;
      useToastStore.getState().addToast({
        message: t(isNewest ? 'about.upToDate' : 'about.checkFailed'),
        tone: isNewest ? 'success' : 'danger',
      });
    }
  }

  return (
    <>
      <Tooltip text={t('about.clickVersion')}>
        <button
          type="button"
          className="status-bar__item"
          aria-busy={isChecking}
          onClick={() => void check()}
        >
          v{version}
          {isChecking && ' ⋯'}
        </button>
      </Tooltip>
      {hasQuietUpdate && (
        <UpdateDot
          latestVersion={latestVersion}
          onShowUpdate={() => useProjectStore.getState().setShowUpdateDialog(true)}
        />
      )}
    </>
  );
}

function UpdateDot({ latestVersion, onShowUpdate }: { latestVersion: string; onShowUpdate: () => void }) {
  const { t } = useTranslation();
  // The dot has no text, so this label names the button for screen readers; the tooltip adds the
  // version.
  const label = t('update.available');
  return (
    <Tooltip text={`${label} · v${latestVersion}`}>
      <button type="button" className="status-bar__item update-dot" aria-label={label} onClick={onShowUpdate}>
        <StatusDot look="running" />
      </button>
    </Tooltip>
  );
}
