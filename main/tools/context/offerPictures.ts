/*
 * Answers refused edge ends with picture names from the stored canvas, or with an empty object
 * when there is nothing to offer.
 */
import {
  type CanvasValidationIssue,
  collectCanvasEdges,
  collectCanvasNodes,
  nodeDisplayLabel,
  parseCanvasDocument,
  pictureOf,
  shotOfLink,
} from '../../../common/canvas';
import { readTextIfThere } from '../../../platform/files';

const MOST_NAMES = 50;

/** The pictures of a canvas by name, for an agent that has linked one that is not there. Shared ones come first. */
export async function offerPictures(
  errors: readonly CanvasValidationIssue[],
  canvasPath: string,
): Promise<{ pictures?: string[] }> {
  // `edges[3].source` counts, `edges[3]` alone does not; without a match the file is not read.
  const isRefused = errors.some(({ path }) => /^edges\[\d+\]\.(?:source|target)$/.test(path));
  const canvas = isRefused && parseCanvasDocument((await readTextIfThere(canvasPath)) ?? '');
  if (!canvas) return {};
  const edges = collectCanvasEdges(canvas.edges);
  const ofShots = new Set(edges.flatMap((edge) => (shotOfLink(edge) === undefined ? [] : edge.target)));
  // Targets of shot links sort as 1, others as 0; equals keep their canvas order.
  const names = collectCanvasNodes(canvas.nodes)
    .filter((node) => pictureOf(node) !== undefined)
    .sort((one, other) => Number(ofShots.has(one.id)) - Number(ofShots.has(other.id)))
    .map(({ id, data = {} }) => nodeDisplayLabel({ id, data }));
  // Repeats go before the cut, so they use up none of the places.
  return names.length > 0 ? { pictures: [...new Set(names)].slice(0, MOST_NAMES) } : {};
}
