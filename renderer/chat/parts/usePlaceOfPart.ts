import { createContext, useContext } from 'react';
import { type Place, placeOf } from '../../../common/project';
import { findEpisode } from '../../../common/series';
import { usePlace, useProjectStore } from '../../stores';

/** The episode that a message is about, for all that is shown of it. */
export const EpisodeOfMessage = createContext<string | undefined>(undefined);

/**
 * What a part of the talk is about, whatever is open. Older ones do not name their episode: there it is the open one.
 * Nothing when the project has lost it.
 */
export function usePlaceOfPart(part: { episodeId?: string } = {}): Place | undefined {
  const ofMessage = useContext(EpisodeOfMessage);
  const episodeId = part.episodeId ?? ofMessage;
  const project = useProjectStore((state) => state.activeProject);
  const open = usePlace();
  if (!project || !episodeId) return open;
  return findEpisode(project, episodeId) && placeOf(project, episodeId);
}
