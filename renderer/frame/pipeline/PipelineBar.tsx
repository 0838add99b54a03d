import { ChevronUp, Square } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from '../../language';
import {
  isPipelineActive,
  PIPELINE_STATUS_LABEL_KEYS,
  type PipelineStatus,
  selectIsChatBusy,
  useAgentsHere,
  useChatSessionStore,
  useEpisodeTitle,
  usePipelineStore,
  usePlace,
  useProjectStore,
} from '../../stores';
import { Button } from '../../widgets';
import { labelKeyOfAgent, labelKeyOfStep } from '../agentNames';
import { NextStep } from '../film/NextStep';
import { StatusDot } from '../StatusDot';
import { PipelineBarExpanded } from './PipelineBarExpanded';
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
  if (!project) return null;
  return (
    <section
      ref={bar}
      className="pipeline-bar"
      aria-label={t('sidebar.pipeline')}
      data-highlight={isPointedAt || undefined}
    >
      {isExpanded ? <PipelineBarExpanded key={project.id} project={project} /> : <PipelineLine />}
    </section>
  );
}

function PipelineLine() {
  const { t } = useTranslation();
  return (
    <div className="pipeline-bar__line">
      <PipelineSummary isFolded />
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
export function PipelineSummary({ isFolded = false }: { isFolded?: boolean }) {
  const { t } = useTranslation();
  const pipeline = usePipelineStore((state) => state.pipelineStatus);
  const isRunning = usePipelineStore((state) => state.isRunning);
  const agents = useAgentsHere();
  const project = useProjectStore((state) => state.activeProject);
  const place = usePlace();
  const episode = useEpisodeTitle(place);
  const isAsked = useChatSessionStore((chat) => chat.interactionGate.active);
  if (!isPipelineActive(pipeline) && agents.length === 0 && !isAsked) {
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
  }
  const isWorking = isRunning || agents.length > 0;
  // What waits for the user comes first.
  const look = isWorking && status !== 'paused' ? 'running' : DOTS[status];
  const text = [isFolded && episode, work].filter(Boolean).join(' · ');
  return (
    <p className="pipeline-bar__work">
      {look && <StatusDot look={look} />}
      <b className="tl-one-line" title={text}>
        {text}
      </b>
      {statusText && <span className="pipeline-bar__status tl-one-line">{statusText}</span>}
    </p>
  );
}

export function StopButton() {
  const { t } = useTranslation();
  // After a restart a run may wait for the user without anything being at work.
  const isBusy = useChatSessionStore((chat) => chat.interactionGate.active || selectIsChatBusy(chat));
  if (!isBusy) return null;
  return (
    <Button onClick={() => useChatSessionStore.getState().stopOrchestratorStream()}>
      <Square size={12} />
      {t('common.stop')}
    </Button>
  );
}
