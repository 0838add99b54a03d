import { useMemo, useState } from 'react';
import { type StageDocumentHeader, stageDocumentFileName } from '../../../common/pipeline';
import { documentPath, episodeOf, type Place, type PlaceFields, placeFields } from '../../../common/project';
import { dataOf } from '../../stores';
import type { TextSource } from './TextSource';

/** The body of a stage's document is its text; the header goes along with each reading. */
export function useStageSource(place: Place, stageId: string) {
  const [header, setHeader] = useState<StageDocumentHeader>();
  const source = useMemo<TextSource>(
    () => ({
      key: `${[place.projectId, episodeOf(place)].filter(Boolean).join('/')}/stage:${stageId}`,
      folder: documentPath(place, stageDocumentFileName(stageId)).split('/').slice(0, -1).join('/'),
      async read() {
        const answer = await appBridge.pipeline.getStageDocument({ ...placeFields(place), stageId });
        if (!answer.success) throw new Error(answer.error || 'Failed to load stage document');
        setHeader(answer.data?.frontmatter);
        return answer.data?.content;
      },
      async write(content) {
        const request = { ...placeFields(place), stageId, content, source: 'manual-edited' };
        dataOf(await appBridge.pipeline.saveStageDocument(request), 'Failed to save');
        return undefined;
      },
    }),
    [place, stageId],
  );
  return { source, header };
}

/** Gives the document another cover, or with "" none; its text stays as it is. */
export async function saveStageCover(place: PlaceFields, stageId: string, coverImage: string): Promise<void> {
  dataOf(await appBridge.pipeline.saveStageDocument({ ...place, stageId, coverImage }), 'Failed to save');
}

export async function markStageStale(place: PlaceFields, stageId: string): Promise<void> {
  dataOf(await appBridge.pipeline.markStageStale({ ...place, stageId }), 'Failed to mark stale');
}

/** The stages after one have built on what it said before. */
export async function markLaterStagesStale(place: PlaceFields, stageId: string): Promise<void> {
  const answer = await appBridge.pipeline.markDownstreamStale({ ...place, fromStageId: stageId });
  dataOf(answer, 'No answer');
}
