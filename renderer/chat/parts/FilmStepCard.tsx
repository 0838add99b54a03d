import { Film, Loader } from 'lucide-react';
import { FilmButton, useFilmStep } from '../../frame';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { ResultCard } from './ResultCard';

/** Under a canvas whose media are made: what has become of them, and the way on to the film. */
export function FilmStepCard({ tone }: { tone: 'plain' | 'primary' }) {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const { step, percent } = useFilmStep(project);
  if (!project || !step || step === 'none') return null;
  const title = t(`pipeline.film.${step}`);
  return (
    <ResultCard
      tone="done"
      sign={step === 'rendering' ? <Loader size={20} /> : <Film size={20} />}
      title={percent === undefined ? title : `${title} · ${percent}%`}
      detail={t(`pipeline.film.${step}Hint`)}
      role="status"
    >
      <FilmButton project={project} step={step} tone={tone} />
    </ResultCard>
  );
}
