import { useEffect, useState } from 'react';
import { getPipelineStages } from '../../../common/pipeline';

/** The stages of a project that have a document, kept up to date. */
export function useStagesWithDocument(projectId: string, kind: string | undefined): ReadonlySet<string> {
  const [stageIds, setStageIds] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => {
    let lastLoad = 0;
    async function load() {
      lastLoad += 1;
      const current = lastLoad;
      const found = new Set<string>();
      for (const { stageId } of getPipelineStages(kind)) {
        try {
          const answer = await appBridge.pipeline.getStageDocument({ projectId, stageId });
          if (answer.success && answer.data) found.add(stageId);
        } catch (error) {
          console.warn(`[PipelineBar] The document of "${stageId}" cannot be read:`, error);
        }
        if (current !== lastLoad) return;
      }
      setStageIds(found);
    }

    void load();
    const stop = appBridge.file.onFileChanged(['pipeline'], (change) => {
      if (change.projectId === projectId) void load();
    });
    return () => {
      lastLoad += 1;
      stop();
    };
  }, [projectId, kind]);
  return stageIds;
}
