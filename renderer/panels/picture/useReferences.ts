import { useMemo } from 'react';
import { leftBehind, readReferences } from '../../../common/canvas';
import { MAX_REFERENCE_IMAGES } from '../../../common/visualSpec';
import { readCast, useCanvasStore, useLoaded } from '../../stores';
import { useCanvasOutline } from '../useCanvasOutline';

/**
 * How many pictures go along when this one is made, the addresses of those that come by themselves, and the names of those
 * for which there is no room.
 */
export function useReferences(
  id: string,
  data: { sourceImageUrls: readonly string[] } & Record<string, unknown>,
): { count: number; unasked: readonly string[]; left: readonly string[] } {
  const nodes = useCanvasOutline();
  const edges = useCanvasStore((canvas) => canvas.edges);
  const projectId = useCanvasStore((canvas) => canvas.loadedProjectId) ?? '';
  const loaded = useLoaded(projectId, () => readCast(projectId));
  const cast = loaded.state === 'ready' ? loaded.value : undefined;
  const referencesOf = useMemo(() => readReferences({ nodes, edges }, cast), [nodes, edges, cast]);
  const references = referencesOf({ id, type: 'aiImage', data });
  const along = references.slice(0, MAX_REFERENCE_IMAGES);
  const own = new Set(data.sourceImageUrls.map((url) => url.trim()));
  const unasked = along.flatMap(({ url }) => (url && !own.has(url) ? url : []));
  return { count: along.length, unasked, left: leftBehind(references) };
}
