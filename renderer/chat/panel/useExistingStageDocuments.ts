/*
 * Asks the app bridge for each stage's document and keeps the ids of those that have one. The
 * lookup runs again when the place or the set of stages changes, and after pipeline file changes
 * in the same project.
 */
import { useEffect, useState } from 'react';
import { episodeOf, type Place } from '../../../common/project';

/** Which of these stages have a document. */
export function useExistingStageDocuments(place: Place, stageIds: readonly string[]): ReadonlySet<string> {
  const { projectId } = place;
  const episodeId = episodeOf(place);
  const [existing, setExisting] = useState<ReadonlySet<string>>(new Set());
  // A string compares by value, so a new array with the same stages does not restart the effect:
  // `b, a, b` and `a, b` both give `a,b`.
  const key = [...new Set(stageIds)].sort().join();
  useEffect(() => {
    // Cleared on cleanup, so a late answer for a former place or set is dropped.
    let isWanted = true;
    async function load() {
      const found = await Promise.all(
        key.split(',').map(async (stageId) => {
          // A failed request counts as no document and does not spoil the others.
          const answer = await appBridge.pipeline
            .getStageDocument({ projectId, episodeId, stageId })
            .catch(() => undefined);
          return answer?.success && answer.data ? [stageId] : [];
        }),
      );
      if (isWanted) setExisting(new Set(found.flat()));
    }
    if (key) void load();
    // Written meanwhile, by whomever.
    const stop = appBridge.file.onFileChanged(['pipeline'], (change) => {
      // The test for an empty key matters: splitting an empty string yields one empty id, not
      // none.
      if (change.projectId === projectId && key) void load();
    });
    return () => {
      isWanted = false;
      stop();
    };
  }, [projectId, episodeId, key]);
  return existing;
}
