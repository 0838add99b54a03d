import { Clapperboard, FolderOpen, RefreshCw } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { projectFilePageUrl } from '../../../common/assets';
import type { DirectoryEntry } from '../../../common/project';
import { useTranslation } from '../../language';
import { isVideoFileName, useProjectStore } from '../../stores';
import { Button, EmptyState, UnifiedVideoPlayer } from '../../widgets';
import './VideoPreview.css';

/** The finished film when there is one, else the newest video. */
export function chooseExport(entries: readonly DirectoryEntry[]): DirectoryEntry | undefined {
  const films = entries.filter(({ name, isDirectory }) => !isDirectory && isVideoFileName(name));
  return films.find(({ path }) => path.replaceAll('\\', '/').endsWith('exports/final.mp4')) ?? films[0];
}

/** Plays the latest film of the open project, or of one of its episodes. */
export function VideoPreview({ episodeId }: { episodeId?: string }) {
  const { t } = useTranslation();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const { entries, round, isRefreshing, refresh } = useExports(projectId, episodeId);
  const film = chooseExport(entries);

  const refreshButton = (
    <Button disabled={isRefreshing} onClick={refresh}>
      <RefreshCw size={14} />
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
  // A new address each time, or the window would show the film it has kept.
  const version = `${round}-${film.updatedAt}`;
  return (
    <section className="video-preview">
      <header className="video-preview__head">
        <div>
          <h2>{t('videoPreview.title')}</h2>
          <p>{t('videoPreview.subtitle')}</p>
        </div>
        {refreshButton}
        <Button
          onClick={() => void appBridge.file.open({ path: film.path, projectId, episodeId, reveal: true })}
        >
          <FolderOpen size={14} />
          {t(appBridge.platform === 'darwin' ? 'videoPreview.openInFinder' : 'previews.showInFolder')}
        </Button>
      </header>
      <UnifiedVideoPlayer
        key={film.path + version}
        src={`${projectFilePageUrl(projectId, film.path)}?v=${encodeURIComponent(version)}`}
        ariaLabel={film.name}
        layout="fill"
      />
    </section>
  );
}

/** What lies in the exports folder, listed again whenever something in it changes. */
function useExports(projectId: string | undefined, episodeId: string | undefined) {
  const [entries, setEntries] = useState<DirectoryEntry[]>([]);
  const [round, setRound] = useState(0);
  const [isRefreshing, setRefreshing] = useState(false);
  const shown = useRef('');
  shown.current = `${projectId}/${episodeId}`;

  const list = useCallback(async () => {
    if (!projectId) return setEntries([]);
    const answer = await appBridge.file.readDir({ projectId, episodeId }).catch(() => undefined);
    // What was listed stays when the folder cannot be read for once.
    if (answer?.success && shown.current === `${projectId}/${episodeId}`) setEntries(answer.data.entries);
  }, [projectId, episodeId]);

  useEffect(() => {
    setEntries([]);
    void list();
    return appBridge.file.onFileChanged(['exports', 'tree'], (change) => {
      if (change.projectId === projectId) void list();
    });
  }, [projectId, list]);

  async function refresh() {
    if (isRefreshing) return;
    setRefreshing(true);
    await list();
    setRound((before) => before + 1);
    setRefreshing(false);
  }
  return { entries, round, isRefreshing, refresh };
}
