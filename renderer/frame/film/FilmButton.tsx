import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { Place } from '../../../common/project';
import { useTranslation } from '../../language';
import { isFilmOpen, openFilm } from '../../stores';
import { Button } from '../../widgets';
import { ZeravuraruRenderDialog } from '../render/ZeravuraruRenderDialog';
import { SayButton } from './SayButton';
import type { FilmStep } from './useFilmStep';

interface FilmButtonProps {
  place: Place;
  step: FilmStep | undefined;
  tone?: 'plain' | 'primary';
}

/** The press that comes next: it has the canvas cut in, renders the cut, or shows the film. */
export function FilmButton({ place, step, tone }: FilmButtonProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const location = useLocation();
  const [isAsking, setAsking] = useState(false);
  return (
    <>
      {step === 'behind' && (
        // The editor takes in what was changed after the cut when he is told to.
        <SayButton projectId={place.projectId} words={t('pipeline.film.cutAgain')} tone={tone} />
      )}
      {step === 'cut' && (
        <Button tone={tone} onClick={() => setAsking(true)}>
          {t('pipeline.renderFilm')}
        </Button>
      )}
      {step === 'film' && !isFilmOpen(place, location) && (
        <Button tone={tone} onClick={() => openFilm(place, navigate)}>
          {t('sidebar.preview')}
        </Button>
      )}
      {isAsking && <ZeravuraruRenderDialog place={place} onClose={() => setAsking(false)} />}
    </>
  );
}
