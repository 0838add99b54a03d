import { useMemo, useState } from 'react';
import type { StageDocumentHeader } from '../../../common/pipeline';
import { dataOf } from '../../stores';
import type { TextSource } from './TextSource';

/** The body of a stage's document is its text; the header goes along with each reading. */
export function useStageSource(projectId: string, stageId: string) {
  const [header, setHeader] = useState<StageDocumentHeader>();
  const source = useMemo<TextSource>(
    () => ({
      key: `${projectId}/stage:${stageId}`,
      async read() {
        const answer = await appBridge.pipeline.getStageDocument({ projectId, stageId });
        if (!answer.success) throw new Error(answer.error || 'Failed to load stage document');
        setHeader(answer.data?.frontmatter);
        return answer.data?.content;
      },
      async write(content) {
        const request = { projectId, stageId, content, source: 'manual-edited' };
        dataOf(await appBridge.pipeline.saveStageDocument(request), 'Failed to save');
        return undefined;
      },
    }),
    [projectId, stageId],
  );
  return { source, header };
}

export async function markStageStale(projectId: string, stageId: string): Promise<void> {
  dataOf(await appBridge.pipeline.markStageStale({ projectId, stageId }), 'Failed to mark stale');
}

/** The stages after one have built on what it said before. */
export async function markLaterStagesStale(projectId: string, stageId: string): Promise<void> {
  const answer = await appBridge.pipeline.markDownstreamStale({ projectId, fromStageId: stageId });
  dataOf(answer, 'No answer');
}
