/*
 * Shows the findings of a lint result and offers to hand them to the agent. LintDetails decides
 * what is folded, cut or shown as raw text; AskAgent turns the whole result into a chat request
 * for the video synthesis stage. The request travels through the project store, then the user is
 * taken to the project's overview and the surrounding dialog is told to close.
 */
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import {
  describeFinding,
  formatZeravuraruLintText,
  type ZeravuraruLintResult,
} from '../../../common/compositions';
import { useTranslation } from '../../language';
import { projectRoutes, useProjectStore } from '../../stores';
import { Button } from '../../widgets';
import { RoomButton } from '../RoomButton';
import {
  hasLintDetails,
  hasOnlyWarnings,
  LINT_FINDINGS_VISIBLE_MAX,
  splitVisibleFindings,
} from './lintReport';
import './ZeravuraruRenderDialog.css';

/** What the check found, and the way to have it mended. Warnings alone stay folded until asked for. */
export function LintDetails({ result, onLeave }: { result: ZeravuraruLintResult; onLeave: () => void }) {
  const { t } = useTranslation();
  const { findings, rawText = '', summary } = result;
  const isMild = hasOnlyWarnings(result);
  // Read on the first render alone: a later result in the same mounted component would not fold or
  // unfold it.
  const [isOpen, setOpen] = useState(!isMild);
  const { visible, hiddenCount } = splitVisibleFindings(findings, LINT_FINDINGS_VISIBLE_MAX);
  // Raw text counts as well, so output that gave no findings can still be read. A passed check has
  // no list, whatever it carries.
  const hasList = result.lintState !== 'pass' && (findings.length > 0 || rawText.trim() !== '');

  // Returning here also holds back the offer to ask the agent, so mild results show one button at
  // most.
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
    // Built from the full result, not from the visible part, so the agent also gets the findings
    // that the list only counts.
    const lintText = formatZeravuraruLintText(result.findings, result.summary, result.rawText);
    if (!project || !lintText) return;
    const stage = { stageId: 'video-synthesis', stageName: t('pipeline.stepAssembly') };
    const { setChatStageContext, setChatActionTrigger } = useProjectStore.getState();
    setChatStageContext(stage);
    const customPrompt = `${t('pipeline.renderDialog.lintFixIntro')}\n\n${lintText}`;
    // With autoSend off the request is prepared but not sent. It names the same stage as the chat
    // context set just before.
    setChatActionTrigger({ ...stage, autoSend: false, customPrompt });
    navigate(projectRoutes.overview(project.id));
    // Last, once the request is stored and the route has been changed.
    onLeave();
  }

  return (
    <div className="render-dialog__help">
      <span>{t('pipeline.renderDialog.agentHint')}</span>
      <RoomButton label={label} showsLabel className="tl-button" onClick={askAgent}>
        <Sparkles size={16} />
        {label}
      </RoomButton>
    </div>
  );
}
