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
      const [answer, canvas] = await Promise.all([
        appBridge.pipeline.listStageDocuments({ projectId }).catch(() => undefined),
        appBridge.file.exists({ projectId, path: 'canvas.json' }).catch(() => undefined),
      ]);
      if (!isLatest() || !answer?.success) return;
      const found = new Map(answer.data.map(({ stageId, status }) => [stageId, status]));
      // Its document is the canvas, which has no header to say more.
      if (canvas?.success && canvas.data.exists && !found.has('assets')) found.set('assets', 'ready');
      setDocuments(found);
    }

    void load();
    const stop = appBridge.file.onFileChanged(['pipeline', 'canvas'], (change) => {
      if (change.projectId === projectId) void load();
    });
    return () => {
      beginLoad();
      stop();
    };
  }, [projectId]);
  return documents;
}
