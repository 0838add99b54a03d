import { useEffect, useState } from 'react';
import type { StageDocumentStatus } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { episodeAtWork } from '../../../common/series';
import { latestOnly } from '../../stores';

export type StageDocuments = ReadonlyMap<string, StageDocumentStatus>;

/** The documents of a project's stages with their status, kept up to date; in a series those of the open episode. */
export function useStageDocuments(project: ProjectRecord): StageDocuments {
  const projectId = project.id;
  const episodeId = episodeAtWork(project);
  const [documents, setDocuments] = useState<StageDocuments>(new Map());
  useEffect(() => {
    const beginLoad = latestOnly();
    let hasCanvas = false;
    async function load() {
      const isLatest = beginLoad();
      const [answer, isCanvasFilled] = await Promise.all([
        appBridge.pipeline.listStageDocuments({ projectId, episodeId }).catch(() => undefined),
        // Large and often saved: one look at it is enough.
        hasCanvas || hasNodes(projectId, episodeId),
      ]);
      if (!isLatest()) return;
      hasCanvas = isCanvasFilled;
      if (!answer?.success) return;
      const found = new Map(answer.data.map(({ stageId, status }) => [stageId, status]));
      // Its document is the canvas, which has no header to say more.
      if (hasCanvas && !found.has('assets')) found.set('assets', 'ready');
      setDocuments(found);
    }

    // Those of another episode.
    setDocuments((known) => (known.size > 0 ? new Map() : known));
    void load();
    const stop = appBridge.file.onFileChanged(['pipeline', 'canvas'], (change) => {
      if (change.projectId === projectId) void load();
    });
    return () => {
      beginLoad();
      stop();
    };
  }, [projectId, episodeId]);
  return documents;
}

/** Every project begins with an empty canvas. */
async function hasNodes(projectId: string, episodeId: string | undefined): Promise<boolean> {
  const path = 'canvas.json';
  const canvas = await appBridge.file.readFile({ projectId, episodeId, path }).catch(() => undefined);
  return !!canvas?.success && /"nodes":\s*\[\s*[^\s\]]/.test(canvas.data.content);
}
