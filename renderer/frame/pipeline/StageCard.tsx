import { Eye, EyeOff, Film, Pencil, Play, Send, SquarePlay } from 'lucide-react';
import { useTranslation } from '../../language';
import {
  documentStatusToStepStatus,
  STAGE_STATUS_LABEL_KEYS,
  useHiddenStagesStore,
  useProjectStore,
} from '../../stores';
import { IconButton, Tooltip } from '../../widgets';
import { RoomButton } from '../RoomButton';
import type { RenderDialogMode } from '../render/lintReport';
import { type CardState, getPipelineActionLabelKey } from './cardState';
import { PipelinePersona } from './PipelinePersona';
import { StageStatusIcon } from './StageStatusIcon';
import { chooseStage, openStageResult, runStage, type StageOnCard } from './stageActions';
import './StageCard.css';

interface StageCardProps extends StageOnCard, CardState {
  isHidden: boolean;
  /** Whether the user chooses which stages to see. */
  isEditing: boolean;
  onRender: (mode: RenderDialogMode) => void;
}

/** One stage: who works it, how far it is, and what can be done about it. */
export function StageCard(props: StageCardProps) {
  const { stage, step, status, documentStatus, isHidden, isEditing, project } = props;
  const { t } = useTranslation();
  const isChosen = useProjectStore((state) => state.chatStageContext?.stageId === stage.stageId);
  const label = t(stage.labelKey);
  const face = (
    <>
      <PipelinePersona stageId={stage.stageId} fallbackIcon={stage.icon} nodeStatus={status} />
      <span className="stage-card__label">{label}</span>
    </>
  );

  return (
    <li
      className={`stage-card stage-card--${status}`}
      data-hidden={isHidden || undefined}
      data-chosen={isChosen || undefined}
    >
      {stage.stageId === 'topic' ? (
        <div className="stage-card__face">{face}</div>
      ) : (
        <RoomButton
          room="chat"
          label={label}
          showsLabel
          className="stage-card__face"
          aria-pressed={isChosen}
          onClick={() => chooseStage(props)}
        >
          {face}
        </RoomButton>
      )}
      <Tooltip text={step.error ?? t(STAGE_STATUS_LABEL_KEYS[documentStatus])}>
        <span className="stage-card__badge">
          <StageStatusIcon status={documentStatusToStepStatus(documentStatus)} size={12} />
        </span>
      </Tooltip>
      <div className="stage-card__actions">
        {isEditing && (
          <IconButton
            label={t(isHidden ? 'pipeline.showStage' : 'pipeline.hideStage')}
            onClick={() => useHiddenStagesStore.getState().toggle(project.id, stage.stageId)}
          >
            {isHidden ? <EyeOff size={13} /> : <Eye size={13} />}
          </IconButton>
        )}
        <DocumentButton {...props} />
        <MainButton {...props} />
      </div>
    </li>
  );
}

const RESULT_ROOMS: Record<string, string> = { assets: 'canvas', publish: 'preview' };

function DocumentButton(props: StageCardProps) {
  const { stage, documentStatus, onRender } = props;
  const { t } = useTranslation();
  const isAssembly = stage.stageId === 'video-synthesis';
  const isUnready = documentStatus === 'failed' || documentStatus === 'generating';
  return (
    <RoomButton
      room={isAssembly ? 'compositions' : (RESULT_ROOMS[stage.stageId] ?? 'file')}
      label={t(isAssembly ? 'pipeline.renderFilm' : 'pipeline.editStage')}
      className="tl-button tl-button--quiet tl-button--icon"
      disabled={!isAssembly && isUnready}
      onClick={() => (isAssembly ? onRender('render') : void openStageResult(props))}
    >
      {isAssembly ? <Film size={13} /> : <Pencil size={13} />}
    </RoomButton>
  );
}

function MainButton(props: StageCardProps) {
  const { stage, step, onRender } = props;
  const { t } = useTranslation();
  const look = 'tl-button tl-button--quiet tl-button--icon stage-card__main';
  if (stage.stageId === 'video-synthesis') {
    return (
      <RoomButton
        room="compositions"
        label={t('pipeline.openZeravuraruStudio')}
        className={look}
        onClick={() => onRender('studio')}
      >
        <SquarePlay size={13} />
      </RoomButton>
    );
  }
  if (stage.stageId === 'publish') {
    return (
      <RoomButton
        room="preview"
        label={t('pipeline.publish')}
        className={look}
        onClick={() => void openStageResult(props)}
      >
        <Send size={13} />
      </RoomButton>
    );
  }
  const action = t(
    stage.stageId === 'assets' ? 'pipeline.actionGenerate' : getPipelineActionLabelKey(step.status),
  );
  return (
    <RoomButton
      room="chat"
      label={`${action} ${t(stage.labelKey)}`}
      hint={action}
      className={look}
      onClick={() => runStage(props)}
    >
      <Play size={13} />
    </RoomButton>
  );
}
