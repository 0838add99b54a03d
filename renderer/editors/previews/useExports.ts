import { useCallback, useEffect, useState } from 'react';
import { type DirectoryEntry, episodeOf, type Place } from '../../../common/project';
import { isVideoFileName, latestOnly, sortExports } from '../../stores';

/** The finished film when there is one, in whichever format it was made last, else the newest video. */
export function chooseExport(entries: readonly DirectoryEntry[]): DirectoryEntry | undefined {
  const films = entries.filter(({ name, isDirectory }) => !isDirectory && isVideoFileName(name));
  return sortExports(films)[0];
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
  const film = chooseExport(entries);
  // For a new address each time, or the window would show the film it has kept.
  return { film, refusal, version: `${round}-${film?.updatedAt}`, isRefreshing, refresh };
}
