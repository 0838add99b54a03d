import type { NavigateFunction } from 'react-router';
import { useToastStore } from '../../widgets';
import { openCanvas } from '../projects/projectRoutes';
import { useProjectStore } from '../projects/useProjectStore';
import { explainRefusal } from './explainRefusal';

/** Makes an episode the one at work and shows its canvas. When it cannot become that, the page stays, and says why. */
export async function openEpisode(
  projectId: string,
  episodeId: string,
  navigate: NavigateFunction,
): Promise<void> {
  try {
    await useProjectStore.getState().setActiveEpisodeId(projectId, episodeId);
  } catch (error) {
    useToastStore.getState().addToast({ message: explainRefusal(error) });
    return;
  }
  // Another project may have been opened meanwhile.
  const { activeProject } = useProjectStore.getState();
  if (activeProject?.id === projectId) openCanvas({ projectId, episodeId }, navigate);
}
