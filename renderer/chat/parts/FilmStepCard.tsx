/*
 * Draws one card for the film step of a place, or nothing while there is no step. Trouble replaces
 * the step's own title, fills the hint and turns the tone to a warning; the button for the step
 * stays in either case.
 */
import { Film, Loader } from 'lucide-react';
import type { Place } from '../../../common/project';
import { FilmButton, useFilmStep } from '../../frame';
import { useTranslation } from '../../language';
import { useEpisodeTitle } from '../../stores';
import { ResultCard } from './ResultCard';

/** Under a canvas whose media are made: what has become of them, and the way on to the film. */
export function FilmStepCard({ place, tone }: { place: Place; tone: 'plain' | 'primary' }) {
  const { t } = useTranslation();
  const { step, percent, trouble } = useFilmStep(place);
  const episode = useEpisodeTitle(place);
  if (!step || step === 'none') return null;
  // The percentage is compared with undefined so that a start at 0 still reads "0%".
  const title = [trouble ?? t(`pipeline.film.${step}`), episode, percent !== undefined && `${percent}%`];
  return (
    <ResultCard
      tone={trouble ? 'warning' : 'done'}
      hint={trouble}
      sign={step === 'rendering' ? <Loader size={20} /> : <Film size={20} />}
      title={title.filter(Boolean).join(' · ')}
      detail={t(`pipeline.film.${step}Hint`)}
    >
      <FilmButton place={place} step={step} tone={tone} />
    </ResultCard>
  );
}
