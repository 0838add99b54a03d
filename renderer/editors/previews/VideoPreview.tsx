import { Clapperboard, FolderOpen, RefreshCw } from 'lucide-react';
import { projectFilePageUrl } from '../../../common/assets';
import { episodeAtWork } from '../../../common/series';
import { FilmButton, useFilmStep } from '../../frame';
import { useTranslation } from '../../language';
import { showInFolder, useProjectStore } from '../../stores';
import { Button, EmptyState, UnifiedVideoPlayer } from '../../widgets';
import { useExports } from './useExports';
import './VideoPreview.css';

/** The page of the open project: a series shows the episode that is worked on. */
export function ProjectPreview() {
  const project = useProjectStore((state) => state.activeProject);
  return <VideoPreview episodeId={project ? episodeAtWork(project) : undefined} />;
}

/** Plays the latest film of the open project, or of one of its episodes. */
export function VideoPreview({ episodeId }: { episodeId?: string }) {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const { film, version, isRefreshing, refresh } = useExports(project?.id, episodeId);
  const { step, percent } = useFilmStep(project, episodeId);

  const refreshButton = (
    <Button disabled={isRefreshing} onClick={refresh}>
      <RefreshCw size={16} />
      {t(isRefreshing ? 'common.loading' : 'common.refresh')}
    </Button>
  );
  const rendering = `${t('pipeline.film.rendering')}${percent === undefined ? '' : ` · ${percent}%`}`;
  if (!project || !film) {
    const icon = <Clapperboard size={28} strokeWidth={1.4} />;
    if (step === 'rendering') return <EmptyState icon={icon} title={rendering} />;
    return (
      <EmptyState
        icon={icon}
        title={t('videoPreview.noVideo')}
        text={t('videoPreview.noVideoDesc')}
        action={
          project && step === 'cut' ? (
            <FilmButton project={project} episodeId={episodeId} step={step} tone="primary" />
          ) : (
            refreshButton
          )
        }
      />
    );
  }
  let subtitle = t('videoPreview.subtitle');
  if (step === 'rendering') subtitle = rendering;
  else if (step === 'cut') subtitle = t('pipeline.film.outdated');
  return (
    <section className="video-preview">
      <header className="video-preview__head">
        <h2>{t('videoPreview.title')}</h2>
        <p className="tl-one-line">{subtitle}</p>
        {step === 'cut' && <FilmButton project={project} episodeId={episodeId} step={step} tone="primary" />}
        {refreshButton}
        <Button onClick={() => void showInFolder({ projectId: project.id, path: film.path, episodeId })}>
          <FolderOpen size={16} />
          {t(appBridge.platform === 'darwin' ? 'videoPreview.openInFinder' : 'previews.showInFolder')}
        </Button>
      </header>
      <div className="video-preview__stage">
        <UnifiedVideoPlayer
          key={film.path + version}
          src={`${projectFilePageUrl(project.id, film.path)}?v=${encodeURIComponent(version)}`}
          ariaLabel={film.name}
          controls="below"
        />
      </div>
    </section>
  );
}
