import { collectCanvasEdges, collectCanvasNodes, type RawGraph, shotOfLink } from '../canvasGraph';
import { readGraph } from './MediaGraph';
import { sourcesIn } from './madeFrom';
import type { Medium } from './readMediaState';
import { hasRemovedMedia, readRemovedMedia } from './removedMedia';

/**
 * Of the films that are about to be made, those that no picture leads to any more: they would come out of words alone. Where
 * no film of the canvas starts from a picture, or the row of a shot leads to the film itself, it was planned so; not when
 * that shot has lost its picture.
 */
export function findWordFilms(canvas: RawGraph, toMake: readonly Medium[]): string[] {
  const graph = readGraph(canvas);
  const films = graph.nodes.filter(({ type }) => type === 'aiVideo');
  const ofWords = new Set(
    films.flatMap((film) => (sourcesIn(graph, film).from?.pictures?.length ? [] : film.id)),
  );
  if (ofWords.size === films.length && !hasRemovedMedia(collectCanvasNodes(canvas.nodes), 'aiImage'))
    return [];
  const boards = new Set(graph.nodes.flatMap(({ id, type }) => (type === 'storyboard' ? id : [])));
  const isRemoved = readRemovedMedia(canvas);
  const planned = new Set(
    collectCanvasEdges(canvas.edges).flatMap((edge) =>
      boards.has(edge.source) && !isRemoved(shotOfLink(edge) ?? '', 'aiImage') ? edge.target : [],
    ),
  );
  return toMake.flatMap(({ id, name }) => (ofWords.has(id) && !planned.has(id) ? name : []));
}
