import { useLocation, useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import { projectRoutes, selectCanvasMessage, useChatSessionStore } from '../../stores';
import { Button } from '../../widgets';
import { StatusDot } from '../StatusDot';
import { FilmButton } from './FilmButton';
import { useFilmStep } from './useFilmStep';

/** What comes next while nobody is at work, in the words of the button that does it. */
export function NextStep({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const { step, percent, cutAt = '' } = useFilmStep(project);
  // One that was planned anew after the cut waits as well.
  const hasCanvas = useChatSessionStore((chat) => (selectCanvasMessage(chat)?.timestamp ?? '') > cutAt);
  const overview = projectRoutes.overview(project.id);

  if (!step || step === 'none' || (hasCanvas && step !== 'rendering')) {
    if (!step || !hasCanvas)
      return <p className="pipeline-bar__work pipeline-bar__work--idle">{t('pipeline.idle')}</p>;
    return (
      <>
        <p className="pipeline-bar__work pipeline-bar__work--idle">
          {t('pipeline.nextStep', { step: t('chat.canvasReady.startGenerate') })}
        </p>
        {pathname !== overview && (
          <Button onClick={() => navigate(overview)}>{t('pipeline.openChat')}</Button>
        )}
      </>
    );
  }
  return (
    <>
      <p className="pipeline-bar__work">
        <StatusDot look={step === 'rendering' ? 'running' : 'done'} />
        <b className="tl-one-line">{t(`pipeline.film.${step}`)}</b>
        {step === 'rendering' && percent !== undefined && (
          <span className="pipeline-bar__status tl-figures">{percent}%</span>
        )}
      </p>
      <FilmButton project={project} step={step} />
    </>
  );
}
