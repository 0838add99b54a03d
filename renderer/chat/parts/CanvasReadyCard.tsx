import { Check, Loader } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { PhaseMilestone } from '../../../common/chat';
import { hasMedia, mediaMade, mediaToMake, nextGeneration } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { belongsTo, episodeOf, type Place } from '../../../common/project';
import { GENERATE_WORKFLOW, type WorkflowRunSummary } from '../../../common/workflow';
import { StorageWarning, useFilmStep, useLeftMedia, WordFilmsWarning } from '../../frame';
import { useTranslation } from '../../language';
import {
  openCanvas,
  resumeAssetGeneration,
  selectCanvasMessage,
  selectInteractionGate,
  showNotification,
  startAssetGeneration,
  useChatSessionStore,
  useEpisodeTitle,
  useRunsOf,
} from '../../stores';
import { Button, Notice } from '../../widgets';
import { FilmStepCard } from './FilmStepCard';
import { ResultCard } from './ResultCard';
import { usePlaceOfPart } from './usePlaceOfPart';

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
  const run = findGeneration(useRunsOf(place?.projectId), place, writtenAt);
  const generation = run?.status;
  const isAsked = useChatSessionStore((chat) => selectInteractionGate(chat).active);
  const [step, setStep] = useState<'ready' | 'asking' | 'starting'>('ready');
  const [failure, setFailure] = useState<string>();
  const film = useFilmStep(place);
  const { media } = film;
  const next = nextGeneration(film);
  // A later canvas has its own card.
  const newest = useChatSessionStore(
    (chat) => selectCanvasMessage(chat, place && episodeOf(place))?.timestamp,
  );
  const isNewest = newest === writtenAt;
  const isPaused = generation === 'suspended';
  const toMake = mediaToMake(media);
  const left = useLeftMedia(media?.left);
  const hasSome = media !== undefined && hasMedia(media);
  /** As far as a press can have them made. */
  const isMade = media === undefined ? generation === 'completed' : toMake === 0;
  const isWorking = generation === 'running' || (toMake === 0 && (media?.generating ?? 0) > 0);
  const lacksCut = next === 'startCut';
  // Whoever has the media made gets the new cut with them, and until then a finished film is that from before the change.
  const cutsAnew = (film.step === 'behind' || film.step === 'film') && (toMake > 0 || isPaused);
  /** Nothing is there, and no press would make or cut anything. */
  const isBare = media !== undefined && isMade && !hasSome && !film.needsNoMedia && !isWorking && !isPaused;
  const canBegin = !isWorking && !isPaused && (!isMade || lacksCut);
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
  if (isAsking && hasSome) detail = t('chat.canvasReady.confirmSome', { count: toMake });
  else if (isAsking) detail = t('chat.canvasReady.confirmBody');
  else if (isWorking && media) {
    detail = t('chat.canvasReady.making', { done: mediaMade(media), total: media.total });
  } else if (canBegin && hasSome && toMake > 0) {
    detail = t(`chat.canvasReady.${media.missing > 0 ? 'missing' : 'outdated'}`, { count: toMake });
  }
  let label = 'startGenerate';
  if (isPaused) label = 'resumeGenerate';
  else if (isWorking) label = 'generating';
  else if (next) label = next;
  else if (isMade) label = 'completed';
  // The press to see is the newest card's, or the one that answers what the user is asked.
  const isAside = isAsked || (newest !== undefined && !isNewest);
  const tone = !(canBegin || isPaused) || isAside ? 'plain' : 'primary';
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
              tone={isBare ? 'primary' : 'plain'}
              disabled={!place}
              onClick={() => place && openCanvas(place, navigate)}
            >
              {t('chat.canvasReady.viewCanvas')}
            </Button>
            {/* Not all is made, and no press would make the rest. */}
            {(label !== 'completed' || (left.length === 0 && !isBare)) && (
              <Button
                tone={tone}
                disabled={!place || !(canBegin || isPaused) || step === 'starting'}
                onClick={() => {
                  setFailure(undefined);
                  // What was begun was confirmed then, and the cut costs no media.
                  if (isPaused || lacksCut) void start();
                  else setStep('asking');
                }}
              >
                {t(`chat.canvasReady.${label}`)}
              </Button>
            )}
          </>
        )}
      </ResultCard>
      {left.length > 0 && (isNewest || newest === undefined) && (
        <Notice tone="warning">
          <div>
            {left.map((line) => (
              <p key={line}>{line}</p>
            ))}
          </div>
        </Notice>
      )}
      {generation !== 'running' && isNewest && place && (hasSome || isMade) && !cutsAnew && (
        <FilmStepCard place={place} tone={toMake > 0 ? 'plain' : 'primary'} />
      )}
      {isAsking && place && <StorageWarning place={place} />}
      {isAsking && place && <WordFilmsWarning place={place} />}
      {failure && (
        <Notice tone="danger">
          {t('chat.canvasReady.startFailed')}
          {failure !== t('chat.canvasReady.startFailed') && ` · ${failure}`}
        </Notice>
      )}
    </div>
  );
}
