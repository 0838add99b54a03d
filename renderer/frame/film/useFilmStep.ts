import { useEffect, useState } from 'react';
import { DEFAULT_EXPORT_PATH, isUntouchedComposition } from '../../../common/compositions';
import { baseNameOf } from '../../../common/paths';
import { episodeOf, type Place, type PlaceFields, placeKey } from '../../../common/project';
import { isTaskOf, latestOnly, useMediaTaskStore } from '../../stores';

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

/** It changes with the files. */
export function useFilmStep(place: Place | undefined): Film {
  const projectId = place?.projectId;
  const episodeId = place && episodeOf(place);
  const key = place && placeKey(place);
  const [found, setFound] = useState<{ key?: string; film: Film }>();
  const rendering = useMediaTaskStore(({ tasks }) =>
    tasks.find(
      (task) =>
        task.queueType === 'zeravuraru-render' &&
        (task.status === 'queued' || task.status === 'generating') &&
        isTaskOf(place, task),
    ),
  );

  useEffect(() => {
    if (!projectId) return;
    const seen = { projectId, episodeId };
    const beginLook = latestOnly();
    async function look() {
      const isLatest = beginLook();
      // What was seen stays when the files cannot be read for once.
      const film = await findFilm(seen).catch(() => undefined);
      if (film && isLatest()) setFound({ key, film });
    }
    void look();
    const stop = appBridge.file.onFileChanged(['tree', 'exports'], (change) => {
      if (change.projectId === projectId) void look();
    });
    return () => {
      beginLook();
      stop();
    };
  }, [projectId, episodeId, key]);

  const film = found && found.key === key ? found.film : {};
  const cutAt = film.cutAt ? Date.parse(film.cutAt) : Number.POSITIVE_INFINITY;
  const hasNewMedia = useMediaTaskStore(({ historyTasks }) =>
    historyTasks.some(
      (task) =>
        task.nodeId !== undefined &&
        task.status === 'completed' &&
        task.updatedAt > cutAt &&
        isTaskOf(place, task),
    ),
  );
  return rendering ? { ...film, step: 'rendering', percent: rendering.progress } : { ...film, hasNewMedia };
}

async function findFilm({ projectId, episodeId }: PlaceFields): Promise<Film | undefined> {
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
