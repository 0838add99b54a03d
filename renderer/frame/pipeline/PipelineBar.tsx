import { ChevronUp, Square } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { belongsTo, episodeOf, type ProjectRecord } from '../../../common/project';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { useTranslation } from '../../language';
import {
  isPipelineActive,
  isTaskOf,
  ORCHESTRATOR_STAGE_ID,
  PIPELINE_STATUS_LABEL_KEYS,
  type PipelineStatus,
  reasonOfWait,
  selectIsChatBusy,
  useAgentsHere,
  useChatSessionStore,
  useMediaTaskStore,
  usePipelineStore,
  usePlace,
  useProjectStore,
  useWorkflowRunStore,
} from '../../stores';
import { Button } from '../../widgets';
import { labelKeyOfAgent, labelKeyOfStep } from '../agentNames';
import { EpisodeName } from '../film/EpisodeName';
import { FilmNews } from '../film/FilmNews';
import { NextStep } from '../film/NextStep';
import { StatusDot } from '../StatusDot';
import { PipelineBarExpanded } from './PipelineBarExpanded';
import { useFollowedPipeline } from './useFollowedPipeline';
import './PipelineBar.css';

/** How far the production of the open project has come: one line, or a card for each stage. */
export function PipelineBar() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const isExpanded = usePipelineStore((state) => state.pipelineExpanded);
  const isPointedAt = useProjectStore((state) => state.guideHighlight === 'bottom');
  const bar = useRef<HTMLElement>(null);
  const shown = useRef(isExpanded);
  useEffect(() => {
    if (shown.current === isExpanded) return;
    shown.current = isExpanded;
    // The button that was pressed is gone; another one leads back.
    if (document.activeElement === document.body) {
      bar.current?.querySelector<HTMLElement>('button[aria-expanded]')?.focus({ preventScroll: true });
    }
  }, [isExpanded]);
  const episode = episodeOf(usePlace());
  if (!project) return null;
  return (
    <section
      ref={bar}
      className="pipeline-bar"
      aria-label={t('sidebar.pipeline')}
      data-highlight={isPointedAt || undefined}
    >
      <Pipeline key={project.id} project={project} isExpanded={isExpanded} />
      <FilmNews key={`${project.id}/${episode}`} />
    </section>
  );
}

/** Follows the agents in both forms: a line that does not would say for ever that they work. */
function Pipeline({ project, isExpanded }: { project: ProjectRecord; isExpanded: boolean }) {
  const error = useFollowedPipeline(project);
  return isExpanded ? <PipelineBarExpanded project={project} error={error} /> : <PipelineLine />;
}

function PipelineLine() {
  const { t } = useTranslation();
  return (
    <div className="pipeline-bar__line">
      <PipelineSummary />
      <StopButton />
      <Button
        tone="quiet"
        aria-expanded={false}
        onClick={() => usePipelineStore.getState().setPipelineExpanded(true)}
      >
        <ChevronUp size={14} />
        {t('pipeline.expand')}
      </Button>
    </div>
  );
}

const DOTS: Partial<Record<PipelineStatus['status'], 'failed' | 'awaiting'>> = {
  error: 'failed',
  paused: 'awaiting',
};

/** What is worked on now, in a few words. */
export function PipelineSummary() {
  const { t } = useTranslation();
  const pipeline = usePipelineStore((state) => state.pipelineStatus);
  const isRunning = usePipelineStore((state) => state.isRunning);
  const agents = useAgentsHere();
  const project = useProjectStore((state) => state.activeProject);
  const place = usePlace();
  const isTalkHere = useIsTalkHere();
  const isAsked = useChatSessionStore((chat) => chat.interactionGate.active) && isTalkHere;
  const isWorking = isRunning || agents.length > 0;
  const wait = useMediaTaskStore(({ tasks }) => reasonOfWait(tasks.filter((task) => isTaskOf(place, task))));
  // What was stopped, and asks nothing, waits for a press.
  const isAtRest = !isPipelineActive(pipeline) || pipeline.status === 'paused';
  if (isAtRest && !isWorking && !isAsked) {
    return place && <NextStep place={place} />;
  }

  const { currentStep, steps } = pipeline;
  // The director may ask something himself, between two steps.
  const status = isAsked ? 'paused' : pipeline.status;
  const kind = project?.pipelineKind;
  // After a restart the question waits without anybody at work.
  const atWork = agents.length > 0 ? agents.map(({ agentId }) => agentId) : ['orchestrator'];
  let work = atWork.map((agentId) => t(labelKeyOfAgent(agentId, kind))).join(', ');
  let statusText = t(isAsked ? 'pipeline.overallPaused' : 'pipeline.statusRunning');
  if (isPipelineActive(pipeline)) {
    const step = steps.find(({ id }) => id === currentStep);
    work = t(labelKeyOfStep(currentStep, kind) ?? step?.name ?? currentStep);
    const labelKey = PIPELINE_STATUS_LABEL_KEYS[status];
    statusText = labelKey ? t(labelKey) : status;
    if (status === 'running' && wait) statusText = wait;
  }
  // What waits for the user comes first.
  const look = isWorking && status !== 'paused' ? 'running' : DOTS[status];
  return (
    <p className="pipeline-bar__work">
      {look && <StatusDot look={look} />}
      <b className="tl-one-line" title={work}>
        <EpisodeName />
        {work}
      </b>
      {statusText && <span className="pipeline-bar__status tl-one-line">{statusText}</span>}
    </p>
  );
}

export function StopButton() {
  const { t } = useTranslation();
  // After a restart a run may wait for the user without anything being at work.
  const isTalking = useChatSessionStore((chat) => chat.interactionGate.active || selectIsChatBusy(chat));
  // While an agent of a run thinks nobody writes in the talk.
  const isBusy = useIsRunHere() || isTalking;
  const isElsewhere = useIsElsewhere();
  const isTalkHere = useIsTalkHere();
  if (!isBusy || isElsewhere) return null;

  function stop(): void {
    const { projectId, stopOrchestratorStream } = useChatSessionStore.getState();
    if (isTalkHere) stopOrchestratorStream();
    else if (projectId) void usePipelineStore.getState().pausePipeline(projectId);
  }

  return (
    <Button onClick={stop}>
      <Square size={12} />
      {t('common.stop')}
    </Button>
  );
}

/** Whether what the orchestrator does, or asks, is about the open episode. */
function useIsTalkHere(): boolean {
  const place = usePlace();
  const episodeId = useChatSessionStore((chat) => chat.workedEpisodeId);
  return place !== undefined && belongsTo(place, { projectId: place.projectId, episodeId });
}

/** Whether nothing goes on but work for other episodes, which "stop" leaves alone. */
function useIsElsewhere(): boolean {
  const isTalking = useChatSessionStore(
    (chat) =>
      chat.interactionGate.active ||
      chat.isSendingOrchestrator ||
      chat.isReattachingOrchestrator ||
      chat.streamingStageIds.includes(ORCHESTRATOR_STAGE_ID),
  );
  const isTalkHere = useIsTalkHere();
  const isRunHere = useIsRunHere();
  const hasRun = useWorkflowRunStore(({ runs }) => runs.some(isAtWork));
  if (isRunHere) return false;
  return isTalking ? !isTalkHere : hasRun;
}

const isAtWork = ({ status }: WorkflowRunSummary) => status === 'running';

function useIsRunHere(): boolean {
  const place = usePlace();
  const runs = useWorkflowRunStore((state) => state.runs);
  return place !== undefined && runs.some((run) => isAtWork(run) && belongsTo(place, run.plan));
}
