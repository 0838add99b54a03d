import { useEffect, useState } from 'react';
import type { StageDocumentStatus } from '../../../common/pipeline';
import { latestOnly } from '../../stores';

export type StageDocuments = ReadonlyMap<string, StageDocumentStatus>;

/** The documents of a project's stages with their status, kept up to date. */
export function useStageDocuments(projectId: string): StageDocuments {
  const [documents, setDocuments] = useState<StageDocuments>(new Map());
  useEffect(() => {
    const beginLoad = latestOnly();
    async function load() {
      const isLatest = beginLoad();
      const answer = await appBridge.pipeline.listStageDocuments({ projectId }).catch(() => undefined);
      if (!isLatest() || !answer?.success) return;
      setDocuments(new Map(answer.data.map(({ stageId, status }) => [stageId, status])));
    }

    void load();
    const stop = appBridge.file.onFileChanged(['pipeline'], (change) => {
      if (change.projectId === projectId) void load();
    });
    return () => {
      beginLoad();
      stop();
    };
  }, [projectId]);
  return documents;
}
