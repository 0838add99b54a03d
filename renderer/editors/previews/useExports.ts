import { useCallback, useEffect, useState } from 'react';
import { isFinalExport, isKeptFilm } from '../../../common/compositions';
import { type DirectoryEntry, episodeOf, type Place } from '../../../common/project';
import { isVideoFileName, latestOnly, sortExports } from '../../stores';

/**
 * The finished film when there is one, in whichever format it was made last, else the newest video. Where that one
 * turned out to be unplayable, the MP4 that had its place before is taken.
 */
export function chooseExport(
  entries: readonly DirectoryEntry[],
  unplayable?: string,
): DirectoryEntry | undefined {
  const films = entries.filter(({ name, isDirectory }) => !isDirectory && isVideoFileName(name));
  const [film, ...others] = sortExports(films);
  return (film?.path === unplayable && others.find(({ name }) => isKeptFilm(name))) || film;
}

/** The latest film in the exports folder, looked for again whenever something in it changes. */
export function useExports(place: Place | undefined) {
  const projectId = place?.projectId;
  const episodeId = place && episodeOf(place);
  const [entries, setEntries] = useState<DirectoryEntry[]>([]);
  /** Why there is nothing to list: the user may have linked the folder to another disk. */
  const [refusal, setRefusal] = useState<string>();
  const [round, setRound] = useState(0);
  const [isRefreshing, setRefreshing] = useState(false);
  const [beginList] = useState(latestOnly);

  const list = useCallback(async () => {
    const isLatest = beginList();
    if (!projectId) return setEntries([]);
    const answer = await appBridge.file.readDir({ projectId, episodeId }).catch(() => undefined);
    // What was listed stays when the folder cannot be read for once.
    if (!answer || !isLatest()) return;
    if (answer.success) setEntries(answer.data.entries);
    setRefusal(!answer.success && answer.code === 'LEADS_OUT' ? answer.error : undefined);
  }, [projectId, episodeId, beginList]);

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
  const [unplayable, setUnplayable] = useState<DirectoryEntry>();
  const latest = chooseExport(entries);
  const standIn = chooseExport(entries, latest?.path);
  // A later render under the same name may be playable again.
  const isBroken = latest !== undefined && unplayable?.updatedAt === latest.updatedAt;
  const film = isBroken ? standIn : latest;
  return {
    film,
    /** What can't be shown here, while the film that had its place before stands in for it. */
    replaced:
      film && isKeptFilm(film.name) ? entries.find(({ name }) => isFinalExport(name))?.name : undefined,
    /** To be called when the film can't be played. Without a film to stand in for it the player says so itself. */
    fail: standIn === film ? undefined : () => setUnplayable(latest),
    refusal,
    // For a new address each time, or the window would show the film it has kept.
    version: `${round}-${film?.updatedAt}`,
    isRefreshing,
    refresh,
  };
}
