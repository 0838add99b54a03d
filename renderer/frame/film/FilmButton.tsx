import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import { projectRoutes } from '../../stores';
import { Button } from '../../widgets';
import { ZeravuraruRenderDialog } from '../render/ZeravuraruRenderDialog';
import type { FilmStep } from './useFilmStep';

interface FilmButtonProps {
  project: ProjectRecord;
  /** Another one than that worked on. */
  episodeId?: string;
  step: FilmStep | undefined;
  tone?: 'plain' | 'primary';
}

/** The press that comes next: it renders the cut, or shows the film. */
export function FilmButton({ project, episodeId, step, tone }: FilmButtonProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const [isAsking, setAsking] = useState(false);
  const preview = projectRoutes.preview(project.id);
  return (
    <>
      {step === 'cut' && (
        <Button tone={tone} onClick={() => setAsking(true)}>
          {t('pipeline.renderFilm')}
        </Button>
      )}
      {step === 'film' && pathname !== preview && (
        <Button tone={tone} onClick={() => navigate(preview)}>
          {t('sidebar.preview')}
        </Button>
      )}
      {isAsking && (
        <ZeravuraruRenderDialog
          projectId={project.id}
          episodeId={episodeId}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}
