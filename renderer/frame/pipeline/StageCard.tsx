/*
 * Draws one stage as a list item: a face that chooses the stage, and buttons that act on it. Two
 * states run side by side: the status styles the card and its picture, while the document status
 * feeds the badge and can block the pencil, so a card may show work going on and a usable document
 * at once. The props go on whole to both buttons and to the actions of the stage. Only the video
 * stage turns to the parent instead, through onRender.
 */
import { Play, Send, SquarePlay } from 'lucide-react';
import { useTranslation } from '../../language';
import {
  documentStatusToStepStatus,
  STAGE_STATUS_LABEL_KEYS,
  useHiddenStagesStore,
  useProjectStore,
} from '../../stores';
import { IconButton } from '../../widgets';
import { RoomButton, RoomIconButton } from '../RoomButton';
import type { RenderDialogMode } from '../render/lintReport';
import { type CardState, getPipelineActionLabelKey } from './cardState';
import { PipelinePersona } from './PipelinePersona';
import { chooseStage, openStageResult, runStage, type StageOnCard } from './stageActions';
import { EditStageIcon, EyeIcon, RenderFilmIcon, StageStatusIcon } from './stageIcons';
import './StageCard.css';

interface StageCardProps extends StageOnCard, CardState {
  isHidden: boolean;
  /** Whether the user chooses which stages to see. */
  isEditing: boolean;
  /**
   * Called by the video stage alone: with "render" from its first button and "studio" from its
   * second.
   */
  onRender: (mode: RenderDialogMode) => void;
}

/** One stage: who works it, how far it is, and what can be done about it. */
export function StageCard(props: StageCardProps) {
  const { stage, step, status, documentStatus, isHidden, isEditing, project } = props;
  const { t } = useTranslation();
  // The selector gives a boolean, so a new choice redraws through this line only the cards whose
  // answer flips.
  const isChosen = useProjectStore((state) => state.chatStageContext?.stageId === stage.stageId);
  const label = t(stage.labelKey);
  // "paused" is a status of the card and not of a step, and StageStatusIcon has no icon for it, so
  // both ways of waiting share one sign. Otherwise the badge follows the document.
  const isWaiting = status === 'awaiting_approval' || status === 'paused';
  // Made once for two frames: the topic shows it in a plain box, as it cannot be chosen, and the
  // other stages in a button.
  const face = (
    <>
      <PipelinePersona stageId={stage.stageId} fallbackIcon={stage.icon} nodeStatus={status} />
      <span className="stage-card__label">
        <span className="stage-card__badge" title={step.error ?? t(STAGE_STATUS_LABEL_KEYS[documentStatus])}>
          <StageStatusIcon
            status={isWaiting ? 'awaiting_approval' : documentStatusToStepStatus(documentStatus)}
            size={14}
          />
        </span>
        <span className="tl-one-line" title={label}>
          {label}
        </span>
      </span>
    </>
  );

  // React would write a false data attribute out as "false", and a selector for the bare attribute
  // would match it. With undefined the attribute is left out.
  return (
    <li
      className={`stage-card stage-card--${status}`}
      data-hidden={isHidden || undefined}
      data-chosen={isChosen || undefined}
      data-untouched={(status === 'pending' && documentStatus === 'unknown') || undefined}
    >
      {stage.stageId === 'topic' ? (
        <div className="stage-card__face">{face}</div>
      ) : (
        <RoomButton
          label={label}
          showsLabel
          className="stage-card__face"
          aria-pressed={isChosen}
          onClick={() => chooseStage(props)}
        >
          {face}
        </RoomButton>
      )}
      <div className="stage-card__actions">
        {isEditing && (
          <IconButton
            label={t(isHidden ? 'pipeline.showStage' : 'pipeline.hideStage')}
            onClick={() => useHiddenStagesStore.getState().toggle(project.id, stage.stageId)}
          >
            <EyeIcon open={!isHidden} />
          </IconButton>
        )}
        <DocumentButton {...props} />
        <MainButton {...props} />
      </div>
    </li>
  );
}

function DocumentButton(props: StageCardProps) {
  const { stage, documentStatus, onRender } = props;
  const { t } = useTranslation();
  if (stage.stageId === 'video-synthesis') {
    return (
      <IconButton label={t('pipeline.renderFilm')} onClick={() => onRender('render')}>
        <RenderFilmIcon />
      </IconButton>
    );
  }
  // A document that is unknown does not block the button, for a press then begins the missing
  // file. It is blocked only after a failure and while the document is being made.
  return (
    <RoomIconButton
      label={`${t('pipeline.editStage')} ${t(stage.labelKey)}`}
      hint={t('pipeline.editStage')}
      disabled={documentStatus === 'failed' || documentStatus === 'generating'}
      onClick={() => void openStageResult(props)}
    >
      <EditStageIcon />
    </RoomIconButton>
  );
}

function MainButton(props: StageCardProps) {
  const { stage, step, onRender } = props;
  const { t } = useTranslation();
  if (stage.stageId === 'video-synthesis') {
    return (
      <IconButton label={t('pipeline.openZeravuraruStudio')} onClick={() => onRender('studio')}>
        <SquarePlay size={16} />
      </IconButton>
    );
  }
  if (stage.stageId === 'publish') {
    return (
      <IconButton label={t('pipeline.publish')} onClick={() => void openStageResult(props)}>
        <Send size={16} />
      </IconButton>
    );
  }
  // The word follows the step and not the card: a card drawn as paused whose step is pending still
  // says "generate". The assets say so whatever their step is at.
  const action = t(
    stage.stageId === 'assets' ? 'pipeline.actionGenerate' : getPipelineActionLabelKey(step.status),
  );
  // The label adds the name of the stage, or the buttons of all cards would sound alike to a
  // screen reader.
  return (
    <RoomIconButton label={`${action} ${t(stage.labelKey)}`} hint={action} onClick={() => runStage(props)}>
      <Play size={16} />
    </RoomIconButton>
  );
}
