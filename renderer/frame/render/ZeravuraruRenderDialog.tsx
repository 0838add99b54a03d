import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import {
  DEFAULT_EXPORT_PATH,
  describeFinding,
  formatZeravuraruLintText,
  type ZeravuraruLintResult,
} from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { isSeriesWorkspace, resolveRoutableEpisodeId } from '../../../common/series';
import { useTranslation } from '../../language';
import {
  hasLintDetails,
  LINT_FINDINGS_VISIBLE_MAX,
  projectRoutes,
  showNotification,
  splitVisibleFindings,
  useLoaded,
  useMediaTaskStore,
  usePipelineStore,
  useProjectStore,
} from '../../stores';
import { Button, Dialog, Notice, Spinner } from '../../widgets';
import { RoomButton } from '../RoomButton';
import { describeCheck, hasOnlyWarnings, type RenderDialogMode } from './lintReport';
import './ZeravuraruRenderDialog.css';

interface ZeravuraruRenderDialogProps {
  projectId: string;
  /** Without one, a series shows its current episode. */
  episodeId?: string;
  mode?: RenderDialogMode;
  onClose: () => void;
}

/** Checks a composition before it is rendered, or opened in the studio. */
export function ZeravuraruRenderDialog(props: ZeravuraruRenderDialogProps) {
  const { projectId, mode = 'render', onClose } = props;
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const activeEpisodeId =
    project && isSeriesWorkspace(project) ? resolveRoutableEpisodeId(project) : undefined;
  const episodeId = props.episodeId ?? activeEpisodeId;
  const check = useLoaded(`${projectId}/${episodeId}`, () =>
    usePipelineStore.getState().lintZeravuraruProject(projectId, episodeId),
  );
  const { isBusy, failure, confirm } = useConfirm({ projectId, episodeId, mode, onClose });
  const { text, look } = describeCheck(check, mode, t);
  const busyLabel = t(mode === 'studio' ? 'pipeline.openingStudio' : 'common.loading');

  return (
    <Dialog
      title={t(`pipeline.${mode}Dialog.title`)}
      onClose={onClose}
      width={520}
      footer={
        <>
          <p className="render-dialog__note">
            {mode === 'studio'
              ? t('pipeline.studioDialog.description')
              : t('pipeline.renderDialog.overwriteVariant', { path: DEFAULT_EXPORT_PATH })}
          </p>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" disabled={check.state !== 'ready' || isBusy} onClick={() => void confirm()}>
            {isBusy ? busyLabel : t(`pipeline.${mode}Dialog.confirm`)}
          </Button>
        </>
      }
    >
      <p className={`render-dialog__status render-dialog__status--${look}`} role="status">
        {check.state === 'loading' && <Spinner />}
        {text}
      </p>
      {check.state === 'ready' && <LintDetails result={check.value} onLeave={onClose} />}
      {failure && <Notice tone="danger">{failure}</Notice>}
    </Dialog>
  );
}

function useConfirm(options: Omit<ZeravuraruRenderDialogProps, 'mode'> & { mode: RenderDialogMode }) {
  const { projectId, episodeId, mode, onClose } = options;
  const { t } = useTranslation();
  const { openZeravuraruStudio, enqueueZeravuraruRender } = usePipelineStore.getState();
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');

  async function render() {
    await enqueueZeravuraruRender(projectId, { episodeId });
    // The task is queued: that its list does not load must not invite to a second one.
    await useMediaTaskStore
      .getState()
      .loadQueue()
      .catch(() => undefined);
    showNotification(t('pipeline.renderDialog.queued'));
  }

  async function confirm() {
    setBusy(true);
    setFailure('');
    try {
      await (mode === 'studio' ? openZeravuraruStudio(projectId, episodeId) : render());
      onClose();
    } catch (error) {
      const message = messageOf(error, t('common.error'));
      setFailure(message);
      showNotification(t('common.error'), message);
    } finally {
      setBusy(false);
    }
  }

  return { isBusy, failure, confirm };
}

/** What the check found, and the way to have it mended. Warnings alone stay folded until asked for. */
function LintDetails({ result, onLeave }: { result: ZeravuraruLintResult; onLeave: () => void }) {
  const { t } = useTranslation();
  const { findings, rawText = '', summary } = result;
  const isMild = hasOnlyWarnings(result);
  const [isOpen, setOpen] = useState(!isMild);
  const { visible, hiddenCount } = splitVisibleFindings(findings, LINT_FINDINGS_VISIBLE_MAX);
  const hasList = result.lintState !== 'pass' && (findings.length > 0 || rawText.trim() !== '');

  if (!isOpen) {
    return (
      hasList && (
        <Button tone="quiet" onClick={() => setOpen(true)}>
          {t('pipeline.lintShowDetails')}
        </Button>
      )
    );
  }
  return (
    <>
      {hasList && findings.length > 0 && (
        <ul className="render-dialog__findings">
          {visible.map((finding, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the linter may say the same twice
            <li key={index} className={`render-dialog__finding render-dialog__finding--${finding.severity}`}>
              {describeFinding(finding)}
            </li>
          ))}
          {hiddenCount > 0 && <li>{t('pipeline.lintMoreItems', { count: hiddenCount })}</li>}
        </ul>
      )}
      {hasList && findings.length === 0 && <pre className="render-dialog__raw">{rawText}</pre>}
      {hasList && isMild && (
        <Button tone="quiet" onClick={() => setOpen(false)}>
          {t('pipeline.lintHideDetails')}
        </Button>
      )}
      {hasLintDetails(findings, summary, rawText) && <AskAgent result={result} onLeave={onLeave} />}
    </>
  );
}

function AskAgent({ result, onLeave }: { result: ZeravuraruLintResult; onLeave: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const project = useProjectStore((state) => state.activeProject);
  const label = t('pipeline.renderDialog.askAgentFix');

  function askAgent() {
    const lintText = formatZeravuraruLintText(result.findings, result.summary, result.rawText);
    if (!project || !lintText) return;
    const stage = { stageId: 'video-synthesis', stageName: t('pipeline.stepAssembly') };
    const { setChatStageContext, setChatActionTrigger } = useProjectStore.getState();
    setChatStageContext(stage);
    const customPrompt = `${t('pipeline.renderDialog.lintFixIntro')}\n\n${lintText}`;
    setChatActionTrigger({ ...stage, autoSend: false, customPrompt });
    navigate(projectRoutes.overview(project.id));
    onLeave();
  }

  return (
    <div className="render-dialog__help">
      <span>{t('pipeline.renderDialog.agentHint')}</span>
      <RoomButton room="chat" label={label} showsLabel className="tl-button" onClick={askAgent}>
        <Sparkles size={14} />
        {label}
      </RoomButton>
    </div>
  );
}
