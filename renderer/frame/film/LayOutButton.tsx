import { useNavigate } from 'react-router';
import type { ShotKey } from '../../../common/canvas';
import { type Place, placeFields } from '../../../common/project';
import { useTranslation } from '../../language';
import { openCanvas, useCanvasStore } from '../../stores';
import { Button } from '../../widgets';

/** One that does not open says why itself. */
const CANVAS_OPENS_WITHIN_MS = 20_000;

interface LayOutButtonProps {
  place: Place;
  shots: readonly ShotKey[];
}

/** Lays out nodes for shots that have none, on the open canvas: the user may change their words before he pays. */
export function LayOutButton({ place, shots }: LayOutButtonProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { projectId, episodeId } = placeFields(place);

  function layOut(): boolean {
    const { loadedProjectId, loadedEpisodeId, layOutShots } = useCanvasStore.getState();
    if (loadedProjectId !== projectId || loadedEpisodeId !== episodeId) return false;
    layOutShots(shots);
    return true;
  }
  function press(): void {
    openCanvas({ projectId, episodeId }, navigate);
    if (layOut()) return;
    const stop = useCanvasStore.subscribe(() => {
      if (useCanvasStore.getState().loadedProjectId === null) return;
      stop();
      layOut();
    });
    setTimeout(stop, CANVAS_OPENS_WITHIN_MS);
  }
  return <Button onClick={press}>{t('pipeline.film.layOut')}</Button>;
}
