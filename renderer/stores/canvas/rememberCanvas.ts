import type { CanvasFacts } from './canvasFacts';

/**
 * For work that ends later than it starts: the answer tells whether the canvas of this moment is still the open one.
 * Agents give the nodes of two canvases the same ids.
 */
export function rememberCanvas(
  get: () => Pick<CanvasFacts, 'loadedProjectId' | 'loadedEpisodeId'>,
): () => boolean {
  const { loadedProjectId, loadedEpisodeId } = get();
  return () => get().loadedProjectId === loadedProjectId && get().loadedEpisodeId === loadedEpisodeId;
}
