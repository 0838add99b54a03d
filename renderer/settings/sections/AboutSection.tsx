import { useEffect, useState } from 'react';
import { version } from '../../../package.json';
import { useTranslation } from '../../language';
import { dataOf, isRoomClosed, messageOf, useProjectStore } from '../../stores';
import { Button, Spinner } from '../../widgets';
import { Card } from './Card';
import { describeUpload } from './describeUpload';
import './AboutSection.css';

const MESSAGE_MS = 5000;

/** Nothing to edit here: the buttons act at once. */
export function AboutSection() {
  return (
    <div className="about-section">
      <VersionCard />
      <MonitoringCard />
      {!isRoomClosed('chat') && <ChatHistoryCard />}
    </div>
  );
}

function VersionCard() {
  const { t } = useTranslation();
  const [status, setStatus] = useState<'' | 'checking' | 'upToDate' | 'updateAvailable' | 'checkFailed'>('');

  async function check() {
    setStatus('checking');
    const answer = await appBridge.updater.versionCheck().catch(() => undefined);
    if (!answer?.success) return setStatus('checkFailed');
    if (!answer.data) return setStatus('upToDate');
    const { setUpdateInfo, setShowUpdateDialog } = useProjectStore.getState();
    setUpdateInfo(answer.data);
    if (answer.data.policy === 'none') return setStatus('upToDate');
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
        <Outcome isGood={status !== 'checkFailed'}>{t(`about.${status}`)}</Outcome>
      )}
    </Card>
  );
}

function MonitoringCard() {
  const { t } = useTranslation();
  const [outcome, setOutcome] = useState<{ isSent: boolean }>();
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(() => setOutcome(undefined), MESSAGE_MS);
    return () => clearTimeout(timer);
  }, [outcome]);

  async function send() {
    const answer = await appBridge.rum.sendTestException().catch(() => undefined);
    setOutcome({ isSent: answer?.success === true });
  }

  return (
    <Card title={t('about.armsMonitoring')} text={t('about.armsMonitoringDesc')}>
      <Button onClick={send}>{t('about.armsTestButton')}</Button>
      {outcome && (
        <Outcome isGood={outcome.isSent}>
          {t(outcome.isSent ? 'about.armsTestSent' : 'about.armsTestFailed')}
        </Outcome>
      )}
    </Card>
  );
}

function ChatHistoryCard() {
  const { t } = useTranslation();
  const [isUploading, setIsUploading] = useState(false);
  const [outcome, setOutcome] = useState<{ isGood: boolean; text: string }>();

  async function upload() {
    setIsUploading(true);
    setOutcome(undefined);
    try {
      const counts = dataOf(await appBridge.chat.uploadHistory(), t('about.upload.failed'));
      setOutcome({ isGood: counts.errored === 0, text: describeUpload(counts, t) });
    } catch (error) {
      setOutcome({ isGood: false, text: messageOf(error, t('about.upload.failed')) });
    }
    setIsUploading(false);
  }

  return (
    <Card title={t('about.chatHistoryUpload')} text={t('about.chatHistoryDesc')}>
      <Button disabled={isUploading} onClick={upload}>
        {isUploading && <Spinner />}
        {t(isUploading ? 'about.uploading' : 'about.uploadChatHistory')}
      </Button>
      {outcome && <Outcome isGood={outcome.isGood}>{outcome.text}</Outcome>}
    </Card>
  );
}

function Outcome({ isGood, children }: { isGood: boolean; children: string }) {
  return (
    <p role="status" className={`about-section__outcome ${isGood ? '' : 'about-section__outcome--bad'}`}>
      {children}
    </p>
  );
}
