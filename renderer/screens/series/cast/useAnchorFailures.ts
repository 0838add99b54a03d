import { useMemo } from 'react';
import { explainTaskError, type MediaTaskItem } from '../../../../common/tasks';
import { t } from '../../../language';
import { useMediaTaskStore } from '../../../stores';

/** Why the last picture of a character, or of a place by one time of day, was not made: by the key of its card. */
export function useAnchorFailures(projectId: string): Readonly<Record<string, string>> {
  // As a text: the page is drawn anew when a reason changes, not with every notice of the queue.
  const failures = useMediaTaskStore(({ tasks }) => JSON.stringify(failuresOf(tasks, projectId)));
  return useMemo(() => JSON.parse(failures), [failures]);
}

/** `tasks` begin with the newest. */
function failuresOf(tasks: readonly MediaTaskItem[], projectId: string): Record<string, string> {
  const last: Record<string, string | undefined> = {};
  for (const { projectId: ofProject, request, status, error } of tasks) {
    if (ofProject !== projectId || !request.anchorKind) continue;
    const { characterId, locationId, timeVariantId } = request;
    const key = characterId ? String(characterId) : `${locationId}:${timeVariantId}`;
    if (!(key in last)) last[key] = status === 'failed' && error ? explainTaskError(error, t) : undefined;
  }
  return Object.fromEntries(Object.entries(last).filter((entry): entry is [string, string] => !!entry[1]));
}
