/*
 * Puts together what the bar says of a place at rest and the presses that go with it. The film's
 * state, the chat, the project's runs and the plan files are read first; a paused run then takes
 * over the whole bar unless a render is under way. Otherwise one text is picked by rank, and
 * Reached speaks where there is none. The buttons are chosen on their own, so several may stand
 * beside a single text.
 */
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { findOpenFailure, mediaToMake, nextGeneration } from '../../../common/compositions';
import { belongsTo, episodeOf, type Place } from '../../../common/project';
import {
  ARTICLE_STEP,
  ARTICLE_WORKFLOW,
  findLastFailure,
  type WorkflowRunSummary,
} from '../../../common/workflow';
import { useTranslation } from '../../language';
import {
  selectCanvasMessage,
  selectIsBrokenOff,
  useChatSessionStore,
  usePlanFilesBehind,
  useProjectStore,
  useRunsOf,
} from '../../stores';
import { Button } from '../../widgets';
import { openMarkdownDocument } from '../documentFiles';
import { StatusDot } from '../StatusDot';
import { EpisodeName } from './EpisodeName';
import { FilmButton } from './FilmButton';
import { GenerateButton } from './GenerateButton';
import { LayOutButton } from './LayOutButton';
import { PausedRun } from './PausedRun';
import { SayButton } from './SayButton';
import { useFilmStep } from './useFilmStep';
import { useLeftMedia } from './useLeftMedia';

/** How the film stands while nobody is at work, and the button that takes it on. */
export function NextStep({ place }: { place: Place }) {
  const { t } = useTranslation();
  const film = useFilmStep(place);
  const { step } = film;
  const kind = useProjectStore((state) => state.activeProject?.pipelineKind);
  const isTold = useChatSessionStore((chat) => selectCanvasMessage(chat, episodeOf(place)) !== undefined);
  const isBrokenOff = useChatSessionStore((chat) => selectIsBrokenOff(chat, place));
  // The full list goes into the title of the note and the brief one into the bar, where there is
  // little room.
  const left = useLeftMedia(film.media?.left).join(t('canvas.left.separator'));
  const leftInBrief = useLeftMedia(film.media?.left, 1).join(t('canvas.left.separator'));
  const isPlanBehind = usePlanFilesBehind(place).length > 0 && step !== 'rendering';
  const runs = useRunsOf(place.projectId);
  const paused = runs.find(({ status, plan }) => status === 'suspended' && belongsTo(place, plan));
  // All hooks of this component stand above this return. One placed below it would be skipped
  // while a run is paused, and React needs the same hooks in the same order at each render.
  if (paused && step !== 'rendering') return <PausedRun run={paused} kind={kind} />;

  // The reply that told of the canvas may be deleted; not every canvas has a storyboard.
  const hasPlan = isTold || film.hasShots;
  // False or undefined when there is no plan, while rendering, or when nothing is left to order.
  // Label is then empty as well, and no GenerateButton is drawn.
  const next = hasPlan && step !== 'rendering' && nextGeneration(film);
  const label = next && t(`chat.canvasReady.${next}`);
  // Else it would look as if nothing had been started.
  const failure = hasPlan && step !== 'rendering' ? findOpenFailure(film, runs, place) : undefined;
  // The list marks are taken off first: '- Sea: No credit' becomes 'Sea: No credit'. An empty list
  // joins to an empty string, and the general word for an error stands in for it.
  const tellFailed = (reasons: readonly string[]) =>
    t('pipeline.film.runFailed', { reason: tellFailure(reasons) || t('common.error') });
  const bareShots = step === 'rendering' ? [] : (film.bareShots ?? []);
  // From here on a later assignment overrules an earlier one: shots without nodes come before a
  // plan that is behind, and that before the next generation. With 2 bare shots and 5 missing
  // media the text speaks of the 2 shots, yet the buttons for both are drawn.
  let text = next && t(`pipeline.next.${next}`, { count: mediaToMake(film.media) });
  if (isPlanBehind) text = t('pipeline.film.planBehind');
  // Looked up without asking for a plan, as an article has neither canvas nor storyboard. It is
  // shown only through Reached, so any text above hides it.
  const articleFailure = findLastFailure(runs, place, ARTICLE_WORKFLOW);
  const articleTrouble = articleFailure && tellFailed(articleFailure);
  // Holds only while nothing else has given a text and the film has no step yet; a step that is
  // still unknown counts as 'none'. It must be worked out before the bare shots set the text.
  const isWaiting = !text && isBrokenOff && (step ?? 'none') === 'none';
  if (isWaiting) text = t('chat.interrupted.title');
  if (bareShots.length > 0) text = t('pipeline.film.bareShots', { count: bareShots.length });
  return (
    <>
      {failure && <Note>{tellFailed(failure)}</Note>}
      {text ? (
        <Idle>{text}</Idle>
      ) : (
        <Reached film={film} place={place} article={findArticle(runs)} articleTrouble={articleTrouble} />
      )}
      {text && film.trouble && <Note>{film.trouble}</Note>}
      {left && (
        <Note whole={t('pipeline.film.lacks', { media: left })}>
          {t('pipeline.film.lacks', { media: leftInBrief })}
        </Note>
      )}
      <div className="pipeline-bar__presses">
        {bareShots.length > 0 && <LayOutButton place={place} shots={bareShots} />}
        {isWaiting && <SayButton projectId={place.projectId} words={t('chat.interrupted.goOn')} />}
        {isPlanBehind && <SayButton projectId={place.projectId} words={t('pipeline.film.syncPlan')} />}
        {label && (
          <GenerateButton
            place={place}
            label={label}
            count={next === 'startGenerate' ? undefined : mediaToMake(film.media)}
            isFree={next === 'startCut'}
          />
        )}
        {/* Who can do without new media goes on. Its dialog stays while the step changes under it. */}
        <FilmButton place={place} step={label && step !== 'cut' ? undefined : step} />
      </div>
    </>
  );
}

/** They come as a list, one medium a line. */
const tellFailure = (reasons: readonly string[]) => reasons.join('\n').replaceAll(/^- /gm, '');

/**
 * Gives the name, without its ending, of the document an article run has written, or undefined if
 * no such run is completed. The first match in the list wins.
 */
function findArticle(runs: readonly WorkflowRunSummary[]): string | undefined {
  const article = runs.find(
    ({ workflowId, status }) => workflowId === ARTICLE_WORKFLOW && status === 'completed',
  );
  const steps = article?.plan.steps ?? [];
  // A plan without the known article step falls back to its last step; with no steps at all,
  // at(-1) gives undefined and no article is offered.
  return (steps.find(({ stepId }) => stepId === ARTICLE_STEP) ?? steps.at(-1))?.stepId;
}

interface ReachedProps {
  film: ReturnType<typeof useFilmStep>;
  place: Place;
  /** The step that wrote it. */
  article: string | undefined;
  /** Why there is none yet. */
  articleTrouble: string | undefined;
}

/**
 * Says how far the place has come when NextStep has no text of its own. The order of the returns
 * is the rank: trouble with the film, a cut that lags behind, any other step, a finished article,
 * a failed article, and at last the idle line.
 */
function Reached({ film, place, article, articleTrouble }: ReachedProps) {
  const { t } = useTranslation();
  const { step, percent, trouble } = film;
  if (trouble) return <Work look="failed" name={trouble} />;
  if (step === 'behind') return <Idle>{t('pipeline.film.behind')}</Idle>;
  // An undefined step falls through like 'none', so the article gets its turn also before the
  // film's state is known.
  if (step && step !== 'none') {
    return (
      <Work look={step === 'rendering' ? 'running' : 'done'} name={t(`pipeline.film.${step}`)}>
        {percent !== undefined && <span className="pipeline-bar__status tl-figures">{percent}%</span>}
      </Work>
    );
  }
  // Asked before the trouble, so a completed article is offered even if another run of that kind
  // has failed.
  if (article) return <ArticleReady projectId={place.projectId} fileName={`${article}.md`} />;
  if (articleTrouble) return <Work look="failed" name={articleTrouble} />;
  return <Idle>{t('pipeline.idle')}</Idle>;
}

/** Cut where the bar has no room. The pointer shows all of it, or what it is short for. */
const Note = ({ children, whole = children }: { children: string; whole?: string }) => (
  <span className="pipeline-bar__status tl-one-line" title={whole}>
    {children}
  </span>
);

const Idle = ({ children }: { children: ReactNode }) => (
  <p className="pipeline-bar__work pipeline-bar__work--idle">
    <EpisodeName />
    {children}
  </p>
);

interface WorkProps {
  look: 'running' | 'done' | 'failed';
  name: string;
  children?: ReactNode;
}

/**
 * One line with a dot for its state. The name may be cut for want of room, so the title holds it
 * in full.
 */
function Work({ look, name, children }: WorkProps) {
  return (
    <p className="pipeline-bar__work">
      <StatusDot look={look} />
      <b className="tl-one-line" title={name}>
        <EpisodeName />
        {name}
      </b>
      {children}
    </p>
  );
}

/**
 * Brings a button of its own, since FilmButton draws nothing for the steps at which an article is
 * shown.
 */
function ArticleReady({ projectId, fileName }: { projectId: string; fileName: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const open = () =>
    openMarkdownDocument({ projectId, relativePath: fileName, displayName: fileName, navigate });
  return (
    <>
      <Work look="done" name={t('pipeline.articleReady')} />
      <Button onClick={() => void open()}>{t('common.open')}</Button>
    </>
  );
}
