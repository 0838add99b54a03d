/*
 * Sets up speech recognition that runs on a local model: the model's folder, the check, the
 * download and the switch that turns it on. The folder comes from the settings and goes into
 * useLocalAsrEngine, whose status then steers the text, the buttons, the progress bar and whether
 * the switch can be moved. In the other direction, edits and the hook's news of a ready model are
 * merged into localAsr by change.
 */
import type { LocalAsrSettings } from '../../../common/settings';
import { useTranslation } from '../../language';
import { pickFolder } from '../../stores';
import { Button, Field, FolderIcon, Input, MicIcon, ProgressBar, Switch } from '../../widgets';
import { Card, Row } from '../Card';
import { type LocalAsrEngine, useLocalAsrEngine } from '../useLocalAsrEngine';
import type { SectionProps } from './SectionProps';
import './LocalAsrSection.css';

export function LocalAsrSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  // Covers settings that lack these fields; localAsr itself must be an object.
  const { modelPath = '', enabled = false } = localSettings.localAsr;
  // Merges into the newest settings rather than those of this render, so that a download finishing
  // late keeps what was edited meanwhile.
  const change = (fields: Partial<LocalAsrSettings>) =>
    setLocalSettings((settings) => ({ ...settings, localAsr: { ...settings.localAsr, ...fields } }));
  const { engine, checkEngine, downloadModel, cancelDownload } = useLocalAsrEngine(modelPath, {
    onModelReady: () => change({ modelDownloaded: true }),
  });
  const { status } = engine;
  // A path of blanks counts as no folder and blocks both the check and the download.
  const hasFolder = modelPath.trim() !== '';

  async function browse() {
    // A picker that fails is treated like one that yields no folder: the path stays as it is.
    const folder = await pickFolder().catch(() => undefined);
    if (folder) change({ modelPath: folder });
  }

  // Cancelling has to wait until there is progress to report, and the switch can be moved only
  // while the engine is ready.
  return (
    <>
      <Card
        icon={<MicIcon />}
        title={t('speech.engine')}
        text={<EngineStatus engine={engine} />}
        action={
          <div className="local-asr__actions">
            <Button
              disabled={!hasFolder || status === 'checking' || status === 'downloading'}
              onClick={checkEngine}
            >
              {t('speech.check')}
            </Button>
            {status === 'downloading' ? (
              <Button disabled={!engine.progress} onClick={cancelDownload}>
                {t('speech.cancelDownload')}
              </Button>
            ) : (
              <Button disabled={!hasFolder} onClick={downloadModel}>
                {t(status === 'ready' ? 'speech.downloadAgain' : 'speech.download')}
              </Button>
            )}
          </div>
        }
      >
        {status === 'downloading' && <DownloadBar progress={engine.progress} />}
        <div className="settings-fields local-asr__folder">
          <Field label={t('speech.modelFolder')}>
            <Input
              spellCheck={false}
              value={modelPath}
              placeholder={t('speech.modelFolderPlaceholder')}
              onChange={(event) => change({ modelPath: event.target.value })}
            />
          </Field>
          <Button size="large" onClick={browse}>
            <FolderIcon />
            {t('settings.browse')}
          </Button>
        </div>
      </Card>
      <Card>
        <Row label={t('speech.enable')} hint={t('speech.enableHint')}>
          <Switch
            label={t('speech.enable')}
            checked={enabled}
            disabled={status !== 'ready'}
            onChange={(next) => change({ enabled: next })}
          />
        </Row>
      </Card>
    </>
  );
}

/**
 * Taken from the downloading state of the engine, so it follows that type. It may be undefined, as
 * a download can be under way before there is anything to report.
 */
type Progress = Extract<LocalAsrEngine, { status: 'downloading' }>['progress'];

function EngineStatus({ engine }: { engine: LocalAsrEngine }) {
  const { t } = useTranslation();
  // Functions rather than strings, so that just the text for the current status is worked out. The
  // status tests inside narrow the union type, which the lookup by key can't do. An error without
  // a message falls back to a general text.
  const texts = {
    idle: () => t('speech.missing'),
    checking: () => t('speech.checking'),
    ready: () => t('speech.ready'),
    error: () => (engine.status === 'error' && engine.error) || t('speech.notReady'),
    downloading: () => describeDownload(t, engine.status === 'downloading' ? engine.progress : undefined),
  };
  return (
    <span role="status" className="local-asr__status" data-status={engine.status}>
      {texts[engine.status]()}
    </span>
  );
}

function describeDownload(t: ReturnType<typeof useTranslation>['t'], progress: Progress): string {
  if (progress?.phase === 'extracting') return t('speech.extracting');
  // With progress 42 this gives "42%", or "42 MB" when inMegabytes is set. Without a report the
  // amount is empty, and the trim below removes the blank it may leave at the end of the sentence.
  const amount = progress ? `${progress.progress}${progress.inMegabytes ? ' MB' : '%'}` : '';
  return t('speech.downloading', { amount }).trim();
}

function DownloadBar({ progress }: { progress: Progress }) {
  const { t } = useTranslation();
  // A share needs a percentage: 42 becomes 0.42, whereas megabytes, extracting and a missing
  // report leave it undefined.
  const isMeasured = progress?.phase === 'downloading' && !progress.inMegabytes;
  const share = isMeasured ? progress.progress / 100 : undefined;
  return <ProgressBar label={describeDownload(t, progress)} share={share} />;
}
