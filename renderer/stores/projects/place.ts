import {
  belongsTo,
  episodeOf,
  type Place,
  type PlaceFields,
  placeAtWork,
  placeKey,
} from '../../../common/project';
import { findEpisode } from '../../../common/series';
import { useProjectStore } from './useProjectStore';

let last: Place | undefined;

/** Where the user is: the open project, in a series its episode at work. Nothing on the home page. */
export function placeOnScreen(): Place | undefined {
  const { activeProject } = useProjectStore.getState();
  const place = activeProject ? placeAtWork(activeProject) : undefined;
  // One value for one place, whatever else of the project has changed: effects depend on it.
  if (!place || !last || placeKey(place) !== placeKey(last)) last = place;
  return last;
}

export function usePlace(): Place | undefined {
  return useProjectStore(placeOnScreen);
}

/** What an episode is called; nothing for any other place. */
export function useEpisodeTitle(place: Place | undefined): string | undefined {
  return useProjectStore(({ activeProject }) =>
    activeProject && place ? findEpisode(activeProject, episodeOf(place))?.title : undefined,
  );
}

/** Whether work that goes on is for the place on screen. */
export function isOnScreen(work: Partial<PlaceFields>): boolean {
  const place = placeOnScreen();
  return place !== undefined && belongsTo(place, work);
}
