import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { episodeOf, type Place } from '../../../common/project';
import { ARTICLE_STEP } from '../../../common/workflow';
import { useTranslation } from '../../language';
import { selectCanvasMessage, useChatSessionStore, useWorkflowRunStore } from '../../stores';
import { Button } from '../../widgets';
import { openMarkdownDocument } from '../documentFiles';
import { StatusDot } from '../StatusDot';
import { FilmButton } from './FilmButton';
import { GenerateButton } from './GenerateButton';
import { nextGeneration, useFilmStep } from './useFilmStep';

/** What comes next while nobody is at work, in the words of the button that does it. */
export function NextStep({ place }: { place: Place }) {
  const { t } = useTranslation();
  const { step, percent, media } = useFilmStep(place);
  const hasPlan = useChatSessionStore((chat) => selectCanvasMessage(chat, episodeOf(place)) !== undefined);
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
  const next = hasPlan && nextGeneration({ media, step });
  if (next) {
    const label = t(`chat.canvasReady.${next}`);
    return (
      <>
        <Idle>{t('pipeline.nextStep', { step: label })}</Idle>
        <GenerateButton place={place} label={label} isFree={next === 'startCut'} />
        {/* Who can do without new media goes on. */}
        {step === 'cut' && <FilmButton place={place} step={step} />}
      </>
    );
  }
  if (step === 'behind') {
    return (
      <>
        <Idle>{t('pipeline.film.behind')}</Idle>
        <FilmButton place={place} step={step} />
      </>
    );
  }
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
