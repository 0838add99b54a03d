import { Check, Loader } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { PhaseMilestone } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { belongsTo, episodeOf, type Place } from '../../../common/project';
import type { MediaTaskItem } from '../../../common/tasks';
import { GENERATE_WORKFLOW, type WorkflowRunSummary } from '../../../common/workflow';
import { useTranslation } from '../../language';
import {
  isTaskOf,
  losesFirstFrames,
  openCanvas,
  resumeAssetGeneration,
  selectCanvasMessage,
  selectInteractionGate,
  showNotification,
  startAssetGeneration,
  useChatSessionStore,
  useEpisodeTitle,
  useMediaTaskStore,
  useWorkflowRunStore,
} from '../../stores';
import { Button, Notice } from '../../widgets';
import { FilmStepCard } from './FilmStepCard';
import { ResultCard } from './ResultCard';
import { usePlaceOfPart } from './usePlaceOfPart';

const LABELS: Record<string, string> = {
  running: 'generating',
  suspended: 'resumeGenerate',
  completed: 'completed',
};

/**
 * The run that makes the media of a canvas, or has made them. One at a time works at a place; a finished one counts
 * only for the canvas it was started from.
 */
function findGeneration(
  runs: readonly WorkflowRunSummary[],
  place: Place | undefined,
  writtenAt?: string,
): WorkflowRunSummary | undefined {
  if (!place) return undefined;
  const since = writtenAt ? Date.parse(writtenAt) : 0;
  const own = runs.filter(
    ({ workflowId, plan }) => workflowId === GENERATE_WORKFLOW && belongsTo(place, plan),
  );
  return (
    own.find(({ status }) => status === 'running') ??
    own.find(({ status }) => status === 'suspended') ??
    own.find(
      ({ status, createdAt, plan }) =>
        // Which episode an old one was for, nobody knows.
        status === 'completed' && !(createdAt < since) && plan.episodeId === episodeOf(place),
    )
  );
}

/** How many of its media a run has made, and how many nodes still lack theirs. */
function useMadeMedia(
  place: Place | undefined,
  run: WorkflowRunSummary | undefined,
  writtenAt: string | undefined,
) {
  // A later run of the same canvas makes only what the earlier ones have left.
  const begun = useWorkflowRunStore(({ runs }) => {
    const since = writtenAt ? Date.parse(writtenAt) : 0;
    const own = runs.filter(
      ({ workflowId, createdAt, plan }) =>
        workflowId === GENERATE_WORKFLOW && createdAt >= since && place && belongsTo(place, plan),
    );
    return Math.min(...own.map(({ createdAt }) => createdAt));
  });
  const isOfCanvas = (task: MediaTaskItem) => isTaskOf(place, task) && task.createdAt >= begun;
  const isOfRun = (task: MediaTaskItem) =>
    run !== undefined && isTaskOf(place, task) && task.createdAt >= run.createdAt;
  const total = useMediaTaskStore(({ historyTasks }) => historyTasks.filter(isOfRun).length);
  const done = useMediaTaskStore(
    ({ historyTasks }) => historyTasks.filter((task) => task.status === 'completed' && isOfRun(task)).length,
  );
  const missing = useMediaTaskStore(({ historyTasks }) => findFailed(historyTasks.filter(isOfCanvas)).length);
  const unanswered = useMediaTaskStore(
    ({ historyTasks }) =>
      findFailed(historyTasks.filter(isOfCanvas)).filter(({ mayBePaid }) => mayBePaid).length,
  );
  return { done, total, missing, unanswered };
}

/** The nodes that lack their medium, by their last tasks. The newest task comes first; it may be the user's own. */
function findFailed(tasks: readonly MediaTaskItem[]): MediaTaskItem[] {
  const nodes = new Set<string>();
  const last = tasks.filter(({ nodeId }) => {
    if (!nodeId || nodes.has(nodeId)) return false;
    return nodes.add(nodeId);
  });
  return last.filter(({ status }) => status === 'failed');
}

interface CanvasReadyCardProps {
  milestone: PhaseMilestone;
  writtenAt?: string;
}

/** The way from the plan to the film: looks at the finished canvas, and has its media made after one question. */
export function CanvasReadyCard({ milestone, writtenAt }: CanvasReadyCardProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const place = usePlaceOfPart(milestone);
  const episode = useEpisodeTitle(place);
  const run = useWorkflowRunStore(({ runs }) => findGeneration(runs, place, writtenAt));
  const generation = run?.status;
  const isAsked = useChatSessionStore((chat) => selectInteractionGate(chat).active);
  const [step, setStep] = useState<'ready' | 'asking' | 'starting'>('ready');
  const [failure, setFailure] = useState<string>();
  const [isTextOnly, setTextOnly] = useState(false);
  const made = useMadeMedia(place, run, writtenAt);
  // A later canvas has its own card.
  const isNewest = useChatSessionStore(
    (chat) => selectCanvasMessage(chat, place && episodeOf(place))?.timestamp === writtenAt,
  );
  const isPaused = generation === 'suspended';
  const isIncomplete = generation === 'completed' && made.missing > 0;
  // What may be paid for already is ordered again by the user alone, on the canvas.
  const lacksMedia = isIncomplete && made.missing > made.unanswered;
  const canBegin = !generation || lacksMedia;
  const isAsking = step !== 'ready' && canBegin;

  async function start(): Promise<void> {
    if (!place || step === 'starting' || !(canBegin || isPaused)) return;
    setStep('starting');
    setFailure(undefined);
    try {
      await (run && isPaused ? resumeAssetGeneration(place.projectId, run.id) : startAssetGeneration(place));
      showNotification(t('chat.canvasReady.started'));
    } catch (error) {
      setFailure(messageOf(error, t('chat.canvasReady.startFailed')));
    }
    setStep('ready');
  }

  const { fileName = 'canvas.json', nodeCount, edgeCount } = milestone;
  const size = edgeCount === undefined ? nodeCount : t('chat.canvasReady.summary', { nodeCount, edgeCount });
  let detail = [fileName, nodeCount !== undefined && size].filter(Boolean).join(' · ');
  if (isAsking) detail = t('chat.canvasReady.confirmBody');
  else if (generation === 'running' && made.total > 0) detail = t('chat.canvasReady.making', made);
  else if (lacksMedia) detail = t('chat.canvasReady.missing', made);
  else if (isIncomplete) detail = t('chat.canvasReady.unanswered', made);
  const label = lacksMedia ? 'generateMissing' : (LABELS[generation ?? ''] ?? 'startGenerate');
  // While the user is asked something else, the press that answers it is the one to see.
  const tone = !(canBegin || isPaused) || isAsked ? 'plain' : 'primary';
  return (
    <div className="canvas-ready">
      <ResultCard
        tone="done"
        sign={generation === 'running' ? <Loader size={20} /> : <Check size={20} />}
        title={[t('chat.canvasReady.title'), episode].filter(Boolean).join(' · ')}
        detail={detail}
      >
        {isAsking ? (
          <>
            <Button disabled={step === 'starting'} onClick={() => setStep('ready')}>
              {t('chat.cancel')}
            </Button>
            <Button tone={tone} disabled={step === 'starting'} onClick={start} autoFocus>
              {t(`chat.canvasReady.${step === 'starting' ? 'starting' : 'confirmStart'}`)}
            </Button>
          </>
        ) : (
          <>
            <Button
              tone={isIncomplete && !lacksMedia ? 'primary' : 'plain'}
              disabled={!place}
              onClick={() => place && openCanvas(place, navigate)}
            >
              {t('chat.canvasReady.viewCanvas')}
            </Button>
            <Button
              tone={tone}
              disabled={!place || !(canBegin || isPaused) || step === 'starting'}
              onClick={() => {
                setFailure(undefined);
                // What was begun was confirmed then.
                if (isPaused) void start();
                else setStep('asking');
                if (!isPaused && place) void losesFirstFrames(place).then(setTextOnly, () => undefined);
              }}
            >
              {t(`chat.canvasReady.${label}`)}
            </Button>
          </>
        )}
      </ResultCard>
      {generation === 'completed' && isNewest && place && (
        <FilmStepCard place={place} tone={isIncomplete ? 'plain' : 'primary'} />
      )}
      {isAsking && isTextOnly && <Notice tone="warning">{t('chat.canvasReady.textOnly')}</Notice>}
      {failure && (
        <Notice tone="danger">
          {t('chat.canvasReady.startFailed')}
          {failure !== t('chat.canvasReady.startFailed') && ` · ${failure}`}
        </Notice>
      )}
    </div>
  );
}
