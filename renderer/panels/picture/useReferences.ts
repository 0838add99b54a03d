import { useMemo } from 'react';
import { leftBehind, readReferences } from '../../../common/canvas';
import { MAX_REFERENCE_IMAGES } from '../../../common/visualSpec';
import { readCast, useCanvasStore, useLoaded } from '../../stores';
import { useCanvasOutline } from '../useCanvasOutline';

/** How many pictures go along when this one is made, and the names of those for which there is no room. */
export function useReferences(
  id: string,
  data: Record<string, unknown>,
): { count: number; left: readonly string[] } {
  const nodes = useCanvasOutline();
  const edges = useCanvasStore((canvas) => canvas.edges);
  const projectId = useCanvasStore((canvas) => canvas.loadedProjectId) ?? '';
  const loaded = useLoaded(projectId, () => readCast(projectId));
  const cast = loaded.state === 'ready' ? loaded.value : undefined;
  const referencesOf = useMemo(() => readReferences({ nodes, edges }, cast), [nodes, edges, cast]);
  const references = referencesOf({ id, type: 'aiImage', data });
  const all = references.chosen.length + references.others.length;
  return { count: Math.min(all, MAX_REFERENCE_IMAGES), left: leftBehind(references) };
}
