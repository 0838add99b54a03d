import { Clapperboard, FolderOpen, RefreshCw } from 'lucide-react';
import { projectFilePageUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { showInFolder, useProjectStore } from '../../stores';
import { Button, EmptyState, UnifiedVideoPlayer } from '../../widgets';
import { useExports } from './useExports';
import './VideoPreview.css';

/** Plays the latest film of the open project, or of one of its episodes. */
export function VideoPreview({ episodeId }: { episodeId?: string }) {
  const { t } = useTranslation();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const { film, version, isRefreshing, refresh } = useExports(projectId, episodeId);

  const refreshButton = (
    <Button disabled={isRefreshing} onClick={refresh}>
      <RefreshCw size={16} />
      {t(isRefreshing ? 'common.loading' : 'common.refresh')}
    </Button>
  );
  if (!projectId || !film) {
    return (
      <EmptyState
        icon={<Clapperboard size={28} strokeWidth={1.4} />}
        title={t('videoPreview.noVideo')}
        text={t('videoPreview.noVideoDesc')}
        action={refreshButton}
      />
    );
  }
  return (
    <section className="video-preview">
      <header className="video-preview__head">
        <h2>{t('videoPreview.title')}</h2>
        <p className="tl-one-line">{t('videoPreview.subtitle')}</p>
        {refreshButton}
        <Button onClick={() => void showInFolder({ projectId, path: film.path, episodeId })}>
          <FolderOpen size={16} />
          {t(appBridge.platform === 'darwin' ? 'videoPreview.openInFinder' : 'previews.showInFolder')}
        </Button>
      </header>
      <div className="video-preview__stage">
        <UnifiedVideoPlayer
          key={film.path + version}
          src={`${projectFilePageUrl(projectId, film.path)}?v=${encodeURIComponent(version)}`}
          ariaLabel={film.name}
          controls="below"
        />
      </div>
    </section>
  );
}
