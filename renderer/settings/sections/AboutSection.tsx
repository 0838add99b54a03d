/*
 * Shows the app version and, where a hosted service exists, cards to look for an update, send a
 * test exception and upload the chat history. Each card keeps its own status, so one running
 * request doesn't block the others. The update check also writes to the project store, which is
 * how its dialog gets opened from here. Results appear as a line of text below the button that was
 * pressed.
 */
import { useState } from 'react';
import { version } from '../../../package.json';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { findNewestVersion, useProjectStore } from '../../stores';
import { Button, joinClassNames, Spinner, useExpiry } from '../../widgets';
import { Card } from '../Card';
import { type Outcome, sendTestException, uploadChatHistory } from './aboutRequests';
import './AboutSection.css';

/**
 * Five seconds, for the monitoring result only; the results of the other two cards stay.
 */
const MESSAGE_MS = 5000;

/** Nothing to edit here: the buttons act at once. Each of them needs the hosted service. */
export function AboutSection() {
  const { t } = useTranslation();
  // Without the service only the bare version is left, as the other cards have nothing to talk to.
  if (!hasHostedService()) {
    return (
      <div className="about-section">
        <Card title={t('about.appVersion')} text={`v${version}`} />
      </div>
    );
  }
  return (
    <div className="about-section">
      <VersionCard />
      <MonitoringCard />
      <ChatHistoryCard />
    </div>
  );
}

function VersionCard() {
  const { t } = useTranslation();
  // Empty until the first check. Apart from "checking", each value is also the last part of a text
  // key under `about`.
  const [status, setStatus] = useState<'' | 'checking' | 'upToDate' | 'updateAvailable' | 'checkFailed'>('');

  async function check() {
    setStatus('checking');
    const found = await findNewestVersion();
    // Null and undefined differ here: null means there is nothing newer, any other missing result
    // means the check failed.
    if (!found) return setStatus(found === null ? 'upToDate' : 'checkFailed');
    const { setUpdateInfo, setShowUpdateDialog } = useProjectStore.getState();
    setUpdateInfo(found);
    // The policy "none" counts as up to date: the found version is stored, but no dialog opens.
    if (found.policy === 'none') return setStatus('upToDate');
    setShowUpdateDialog(true);
    setStatus('updateAvailable');
  }

  return (
    <Card title={t('about.appVersion')} text={`v${version}`}>
      <Button disabled={status === 'checking'} onClick={check}>
        {status === 'checking' && <Spinner />}
        {t(status === 'checking' ? 'about.checking' : 'about.checkForUpdate')}
      </Button>
      {status && status !== 'checking' && (
        <OutcomeText isGood={status !== 'checkFailed'} text={t(`about.${status}`)} />
      )}
    </Card>
  );
}

function MonitoringCard() {
  const { t } = useTranslation();
  const [outcome, setOutcome] = useState<Outcome>();
  // Takes the message away again once its time is over.
  useExpiry(outcome, MESSAGE_MS, () => setOutcome(undefined));
  return (
    <Card title={t('about.armsMonitoring')} text={t('about.armsMonitoringDesc')}>
      <Button onClick={async () => setOutcome(await sendTestException())}>{t('about.armsTestButton')}</Button>
      {outcome && <OutcomeText {...outcome} />}
    </Card>
  );
}

function ChatHistoryCard() {
  const { t } = useTranslation();
  const [isUploading, setIsUploading] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>();

  async function upload() {
    setIsUploading(true);
    // The earlier result goes first, so it can't be taken for the result of the upload now
    // running.
    setOutcome(undefined);
    setOutcome(await uploadChatHistory());
    setIsUploading(false);
  }

  return (
    <Card title={t('about.chatHistoryUpload')} text={t('about.chatHistoryDesc')}>
      <Button disabled={isUploading} onClick={upload}>
        {isUploading && <Spinner />}
        {t(isUploading ? 'about.uploading' : 'about.uploadChatHistory')}
      </Button>
      {outcome && <OutcomeText {...outcome} />}
    </Card>
  );
}

/**
 * The `status` role lets a screen reader announce the text without moving the focus.
 */
function OutcomeText({ isGood, text }: Outcome) {
  return (
    <p
      role="status"
      className={joinClassNames('about-section__outcome', !isGood && 'about-section__outcome--bad')}
    >
      {text}
    </p>
  );
}
