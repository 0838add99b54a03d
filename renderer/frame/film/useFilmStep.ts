import { useEffect, useState } from 'react';
import { DEFAULT_EXPORT_PATH, isUntouchedComposition } from '../../../common/compositions';
import { baseNameOf } from '../../../common/paths';
import type { ProjectRecord } from '../../../common/project';
import { episodeAtWork } from '../../../common/series';
import { latestOnly, useMediaTaskStore } from '../../stores';

/** How near the film is: nothing cut, a cut that no film shows yet, or a film of it. */
export type FilmStep = 'none' | 'cut' | 'rendering' | 'film';

interface Film {
  /** Nothing until the files were looked at. */
  step?: FilmStep;
  /** How far the rendering is, of 100. */
  percent?: number;
  /** When the cut was written, as an ISO time. */
  cutAt?: string;
  /** Whether media were made since: music, say, which no cut has by itself. */
  hasNewMedia?: boolean;
}

/** Of a project, or in a series of one episode: without a name of the one that is worked on. It changes with the files. */
export function useFilmStep(project: ProjectRecord | null, ofEpisode?: string): Film {
  const projectId = project?.id;
  const episodeId = ofEpisode ?? (project ? episodeAtWork(project) : undefined);
  const place = `${projectId}/${episodeId}`;
  const [found, setFound] = useState<{ place: string; film: Film }>();
  const rendering = useMediaTaskStore(({ tasks }) =>
    tasks.find(
      (task) =>
        task.queueType === 'zeravuraru-render' &&
        (task.status === 'queued' || task.status === 'generating') &&
        task.projectId === projectId &&
        (task.request.episodeId || undefined) === episodeId,
    ),
  );

  useEffect(() => {
    if (!projectId) return;
    const beginLook = latestOnly();
    async function look(id: string) {
      const isLatest = beginLook();
      // What was seen stays when the files cannot be read for once.
      const film = await findFilm(id, episodeId).catch(() => undefined);
      if (film && isLatest()) setFound({ place, film });
    }
    void look(projectId);
    const stop = appBridge.file.onFileChanged(['tree', 'exports'], (change) => {
      if (change.projectId === projectId) void look(projectId);
    });
    return () => {
      beginLook();
      stop();
    };
  }, [projectId, episodeId, place]);

  const film = found?.place === place ? found.film : {};
  const cutAt = film.cutAt ? Date.parse(film.cutAt) : Number.POSITIVE_INFINITY;
  const hasNewMedia = useMediaTaskStore(({ historyTasks }) =>
    historyTasks.some(
      (task) =>
        task.nodeId !== undefined &&
        task.status === 'completed' &&
        task.updatedAt > cutAt &&
        task.projectId === projectId &&
        (task.request.episodeId || undefined) === episodeId,
    ),
  );
  return rendering ? { ...film, step: 'rendering', percent: rendering.progress } : { ...film, hasNewMedia };
}

async function findFilm(projectId: string, episodeId?: string): Promise<Film | undefined> {
  const path = episodeId ? `episodes/${episodeId}` : '.';
  const folder = await appBridge.file.resolvePath({ projectId, path });
  if (!folder.success) return undefined;
  const [files, films, page] = await Promise.all([
    appBridge.file.readDir({ path: folder.data.path }),
    appBridge.file.readDir({ projectId, episodeId }),
    appBridge.file.readFile({ projectId, episodeId, path: 'index.html' }),
  ]);
  if (!files.success || !page.success || isUntouchedComposition(page.data.content)) return { step: 'none' };
  const cut = files.data.entries.find(({ name }) => name === 'index.html');
  const film = films.success
    ? films.data.entries.find(({ name }) => name === baseNameOf(DEFAULT_EXPORT_PATH))
    : undefined;
  const isShown = film && cut && film.updatedAt >= cut.updatedAt;
  return { step: isShown ? 'film' : 'cut', cutAt: cut?.updatedAt };
}
