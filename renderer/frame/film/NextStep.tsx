import type { ReactNode } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { episodeOf, type Place } from '../../../common/project';
import { ARTICLE_STEP } from '../../../common/workflow';
import { useTranslation } from '../../language';
import {
  projectRoutes,
  sayInChat,
  selectCanvasMessage,
  useChatSessionStore,
  useWorkflowRunStore,
} from '../../stores';
import { Button } from '../../widgets';
import { openMarkdownDocument } from '../documentFiles';
import { StatusDot } from '../StatusDot';
import { FilmButton } from './FilmButton';
import { useFilmStep } from './useFilmStep';

/** What comes next while nobody is at work, in the words of the button that does it. */
export function NextStep({ place }: { place: Place }) {
  const { t } = useTranslation();
  const { step, percent, cutAt = '', hasNewMedia } = useFilmStep(place);
  // One that was planned anew after the cut waits as well.
  const hasCanvas = useChatSessionStore(
    (chat) => (selectCanvasMessage(chat, episodeOf(place))?.timestamp ?? '') > cutAt,
  );
  const article = useWorkflowRunStore(({ runs }) =>
    runs.find(({ workflowId, status }) => workflowId === 'article' && status === 'completed'),
  );
  const steps = article?.plan.steps ?? [];
  const text = (steps.find(({ stepId }) => stepId === ARTICLE_STEP) ?? steps.at(-1))?.stepId;

  if (step === 'rendering') {
    return (
      <Work look="running" name={t('pipeline.film.rendering')}>
        {percent !== undefined && <span className="pipeline-bar__status tl-figures">{percent}%</span>}
      </Work>
    );
  }
  if (step && hasCanvas) return <GenerateNext projectId={place.projectId} />;
  if (hasNewMedia) return <CutNext projectId={place.projectId} />;
  if (step && step !== 'none') {
    return (
      <>
        <Work look="done" name={t(`pipeline.film.${step}`)} />
        <FilmButton place={place} step={step} />
      </>
    );
  }
  if (text) return <ArticleReady projectId={place.projectId} fileName={`${text}.md`} />;
  return <Idle>{t('pipeline.idle')}</Idle>;
}

const Idle = ({ children }: { children: ReactNode }) => (
  <p className="pipeline-bar__work pipeline-bar__work--idle">{children}</p>
);

function Work({ look, name, children }: { look: 'running' | 'done'; name: string; children?: ReactNode }) {
  return (
    <p className="pipeline-bar__work">
      <StatusDot look={look} />
      <b className="tl-one-line">{name}</b>
      {children}
    </p>
  );
}

/** The button itself stands under the plan, in the talk. */
function GenerateNext({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const overview = projectRoutes.overview(projectId);
  return (
    <>
      <Idle>{t('pipeline.nextStep', { step: t('chat.canvasReady.startGenerate') })}</Idle>
      {pathname !== overview && <Button onClick={() => navigate(overview)}>{t('pipeline.openChat')}</Button>}
    </>
  );
}

/** The editor takes in what was made after the cut when he is told to. */
function CutNext({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <>
      <Idle>{t('pipeline.film.newMedia')}</Idle>
      <Button
        onClick={() => {
          sayInChat(t('pipeline.film.cutAgain'));
          void navigate(projectRoutes.overview(projectId));
        }}
      >
        {t('pipeline.film.cutAgain')}
      </Button>
    </>
  );
}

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
