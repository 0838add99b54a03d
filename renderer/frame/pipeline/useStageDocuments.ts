import { useEffect, useState } from 'react';
import type { StageDocumentStatus } from '../../../common/pipeline';

export type StageDocuments = ReadonlyMap<string, StageDocumentStatus>;

/** The documents of a project's stages with their status, kept up to date. */
export function useStageDocuments(projectId: string): StageDocuments {
  const [documents, setDocuments] = useState<StageDocuments>(new Map());
  useEffect(() => {
    let lastLoad = 0;
    async function load() {
      lastLoad += 1;
      const current = lastLoad;
      const answer = await appBridge.pipeline.listStageDocuments({ projectId }).catch(() => undefined);
      if (current !== lastLoad || !answer?.success) return;
      setDocuments(new Map(answer.data.map(({ stageId, status }) => [stageId, status])));
    }

    void load();
    const stop = appBridge.file.onFileChanged(['pipeline'], (change) => {
      if (change.projectId === projectId) void load();
    });
    return () => {
      lastLoad += 1;
      stop();
    };
  }, [projectId]);
  return documents;
}
