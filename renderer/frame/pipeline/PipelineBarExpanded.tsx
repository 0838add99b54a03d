/*
 * Draws the opened bar: a summary line, a row of stage cards joined by arrows, and the buttons to
 * edit and to fold. What a card shows is worked out on each render from the stage documents, the
 * pipeline status in the store and the agents now at work, which cardStateOf brings together into
 * one state. A card reports back only to open the render dialog; which dialog is open is kept
 * here, so that a single one serves both of its modes.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { Fragment, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { getPipelineStages } from '../../../common/pipeline';
import { type ProjectRecord, placeAtWork } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  isOnScreen,
  isStageHidden,
  useAgentsHere,
  useHiddenStagesStore,
  usePipelineStore,
  usePlanFilesBehind,
  useWorkflowRunStore,
} from '../../stores';
import { Button, Tooltip } from '../../widgets';
import { useFilmStep } from '../film/useFilmStep';
import type { RenderDialogMode } from '../render/lintReport';
import { ZeravuraruRenderDialog } from '../render/ZeravuraruRenderDialog';
import { agentsAtWork, cardStateOf, stepsOfAgents } from './cardState';
import { PipelineSummary, StopButton } from './PipelineBar';
import { StageCard } from './StageCard';
import { EyeIcon } from './stageIcons';
import { type StageDocuments, useStageDocuments } from './useStageDocuments';

interface PipelineBarExpandedProps {
  project: ProjectRecord;
  /** Why the runs could not be read, if so. */
  error: string;
}

/** The stages of a project as cards of the agents who work them. */
export function PipelineBarExpanded({ project, error }: PipelineBarExpandedProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [isEditing, setEditing] = useState(false);
  const [dialog, setDialog] = useState<RenderDialogMode | null>(null);
  // Three hooks and the dialog get this same object. It stays identical until the project record
  // changes, so nothing that compares it by reference takes a mere render for a change.
  const place = useMemo(() => placeAtWork(project), [project]);
  const { documents, hasCanvas } = useStageDocuments(place);
  const { step } = useFilmStep(place);
  const behind = usePlanFilesBehind(place);
  // What two stages make is no document, and has no header that could say more.
  const works: StageDocuments = new Map([
    ...(hasCanvas ? [['assets', 'ready'] as const] : []),
    ...(step !== undefined && step !== 'none' ? [['video-synthesis', 'ready'] as const] : []),
  ]);
  // In a Map the later entry wins, so a listed document, which may be stale, overrides the plain
  // "ready" above. The states are reckoned from this map, while the cards get only the real
  // documents.
  const finished: StageDocuments = new Map([...works, ...documents]);
  const hiddenIds = useHiddenStagesStore((state) => state.hiddenIds);
  const pipeline = usePipelineStore((state) => state.pipelineStatus);
  const stepsAtWork = useStepsAtWork(project.pipelineKind);

  // Hidden stages are dropped only here, so the arrows, which look at their neighbours by index,
  // join the cards that are seen. While the user edits they all stay, marked by isHidden, or none
  // could be brought back.
  const cards = getPipelineStages(project.pipelineKind)
    .map((stage) => ({
      stage,
      isHidden: isStageHidden(stage, hiddenIds),
      ...cardStateOf(stage, pipeline, stepsAtWork, finished, behind),
    }))
    .filter(({ isHidden }) => isEditing || !isHidden);

  return (
    <div className="pipeline-bar__stages">
      <div className="pipeline-bar__summary">
        <PipelineSummary />
        {error && (
          <p className="pipeline-bar__error" role="alert" title={error}>
            {error}
          </p>
        )}
        <StopButton />
      </div>
      <ol className="pipeline-bar__cards">
        {cards.map((card, index) => (
          <Fragment key={card.stage.stepId}>
            {index > 0 && (
              <li className="pipeline-bar__arrow" data-active={isLit(cards, index) || undefined} aria-hidden>
                <ChevronRight size={14} />
              </li>
            )}
            <StageCard
              {...card}
              project={project}
              documents={documents}
              navigate={navigate}
              isEditing={isEditing}
              onRender={setDialog}
            />
          </Fragment>
        ))}
      </ol>
      <div className="pipeline-bar__tools">
        <Tooltip text={t('pipeline.toggleEditMode')}>
          <Button
            tone="quiet"
            aria-label={t('pipeline.editMode')}
            aria-pressed={isEditing}
            onClick={() => setEditing((editing) => !editing)}
          >
            <EyeIcon open={!isEditing} />
            <span>{t('pipeline.editMode')}</span>
          </Button>
        </Tooltip>
        <Button
          tone="quiet"
          className="tl-button--fold"
          aria-expanded
          aria-label={t('pipeline.collapse')}
          title={t('pipeline.collapse')}
          onClick={() => usePipelineStore.getState().setPipelineExpanded(false)}
        >
          <ChevronDown size={16} />
          <span>{t('pipeline.collapse')}</span>
        </Button>
      </div>
      {dialog && <ZeravuraruRenderDialog place={place} mode={dialog} onClose={() => setDialog(null)} />}
    </div>
  );
}

/** The arrows are lit up to one stage ahead of what is done. */
function isLit(cards: readonly { status: string }[], index: number): boolean {
  // The arrow at an index stands before the card of that index. With done, pending, pending,
  // pending the arrows 1 and 2 are lit and 3 is not. At index 1 there is no card two back, hence
  // the optional chaining.
  const before = cards[index - 1]?.status;
  const earlier = cards[index - 2]?.status;
  return before === 'done' || earlier === 'done' || earlier === 'skipped';
}

/**
 * Agents are known from two sources, the list of those here and the events of the runs. The same
 * one may be in both; the Set that comes back holds its step once.
 */
function useStepsAtWork(kind: string | undefined): Set<string> {
  const agents = useAgentsHere();
  const taskEvents = useWorkflowRunStore((state) => state.taskEvents);
  const runs = useWorkflowRunStore((state) => state.runs);
  // Only a run that is known to belong elsewhere is left out. Events of a run that the list does
  // not hold still count.
  const elsewhere = new Set(runs.filter(({ plan }) => !isOnScreen(plan)).map(({ id }) => id));
  const here = Object.entries(taskEvents).filter(([runId]) => !elsewhere.has(runId));
  return stepsOfAgents(
    [...agentsAtWork(Object.fromEntries(here)), ...agents.map(({ agentId }) => agentId)],
    kind,
  );
}
