import { toSlashes } from '../../../common/paths';
import { findEpisode } from '../../../common/series';
import { episodeIdFromPath } from '../../../common/storyboard';
import { useProjectStore } from '../projects/useProjectStore';

/** Tells what the episode is called that a file of the open project lies in: files of several often have one name. */
export function useEpisodeOfFile(): (path: string) => string | undefined {
  const project = useProjectStore((state) => state.activeProject);
  return (path) => {
    const episodeId = episodeIdFromPath(toSlashes(path));
    return project && episodeId ? findEpisode(project, episodeId)?.title || episodeId : undefined;
  };
}
