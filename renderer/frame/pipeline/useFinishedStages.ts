import { useMemo } from 'react';
import type { StageDocumentStatus } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesProject, resolveRoutableEpisodeId } from '../../../common/series';
import { useLoaded, usePipelineStore } from '../../stores';
import { useFilmStep } from '../film/useFilmStep';
import type { StageDocuments } from './useStageDocuments';

/** What the stages of an episode write, beside the plan of the whole series. */
const EPISODE_FILES = {
  script: 'script.md',
  storyboard: 'storyboard.md',
  'assets-prompts': 'assets-prompts.md',
  assets: 'canvas.json',
};

/** The stages that have something to show, also where that is no document of the project itself. */
export function useFinishedStages(project: ProjectRecord, documents: StageDocuments): StageDocuments {
  const { step } = useFilmStep(project);
  const episodeId = isSeriesProject(project) ? resolveRoutableEpisodeId(project) : undefined;
  // Each stage that ends may have written one.
  const steps = usePipelineStore((state) => state.pipelineStatus.steps);
  const written = useLoaded(
    `${project.id}/${episodeId}`,
    async () => (episodeId ? findEpisodeStages(project.id, episodeId) : []),
    steps,
  );
  return useMemo(() => {
    const finished = new Map<string, StageDocumentStatus>(documents);
    if (written.state === 'ready') for (const stageId of written.value) finished.set(stageId, 'ready');
    if (step && step !== 'none' && !finished.has('video-synthesis')) finished.set('video-synthesis', 'ready');
    return finished;
  }, [documents, written, step]);
}

async function findEpisodeStages(projectId: string, episodeId: string): Promise<string[]> {
  const found = await Promise.all(
    Object.entries(EPISODE_FILES).map(async ([stageId, path]) => {
      const answer = await appBridge.file.exists({ projectId, episodeId, path });
      return answer.success && answer.data.exists ? [stageId] : [];
    }),
  );
  return found.flat();
}
