import { useEffect, useState } from 'react';
import { isBegunDocument, type StageDocumentStatus } from '../../../common/pipeline';
import { episodeOf, type NamedPlace, type Place } from '../../../common/project';
import { latestOnly } from '../../stores';

export type StageDocuments = ReadonlyMap<string, StageDocumentStatus>;

/** The documents of the stages with their status, and whether the canvas holds a plan; kept up to date. */
export function useStageDocuments(place: Place): { documents: StageDocuments; hasCanvas: boolean } {
  const { projectId } = place;
  const episodeId = episodeOf(place);
  const [documents, setDocuments] = useState<StageDocuments>(new Map());
  const [hasCanvas, setHasCanvas] = useState(false);
  useEffect(() => {
    const beginLoad = latestOnly();
    let isFilled = false;
    async function load() {
      const isLatest = beginLoad();
      const [answer, isCanvasFilled] = await Promise.all([
        appBridge.pipeline.listStageDocuments({ projectId, episodeId }).catch(() => undefined),
        // Large and often saved: one look at it is enough.
        isFilled || hasShots({ projectId, episodeId }),
      ]);
      if (!isLatest()) return;
      isFilled = isCanvasFilled;
      setHasCanvas(isFilled);
      if (!answer?.success) return;
      // One that holds its heading alone, as new ones do, nobody has worked at.
      const begun = answer.data.filter(
        ({ stageId, contentPreview }) => stageId === 'topic' || isBegunDocument(contentPreview),
      );
      setDocuments(new Map(begun.map(({ stageId, status }) => [stageId, status])));
    }

    // Those of another episode.
    setDocuments((known) => (known.size > 0 ? new Map() : known));
    setHasCanvas(false);
    void load();
    const stop = appBridge.file.onFileChanged(['pipeline', 'canvas'], (change) => {
      if (change.projectId === projectId) void load();
    });
    return () => {
      beginLoad();
      stop();
    };
  }, [projectId, episodeId]);
  return { documents, hasCanvas };
}

/** What lies on a canvas without shots, the user has wished for by itself. */
async function hasShots(place: NamedPlace): Promise<boolean> {
  const path = 'canvas.json';
  const canvas = await appBridge.file.readFile({ ...place, path }).catch(() => undefined);
  return !!canvas?.success && /"shots":\s*\[\s*[^\s\]]/.test(canvas.data.content);
}
