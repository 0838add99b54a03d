import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  listRemovedShots,
  parseCanvasDocument,
  targetsOfShots,
} from '../../common/canvas';
import { readPlannedAssets, readPlannedShots } from '../projects';
import { planFilesOf } from './fillFromPlan';

/** The planned shots that a canvas lacks, and those with prompts of which it has nothing but their row. */
export async function listUnbegunShots(projectId: string, episodeId?: string): Promise<string[]> {
  const readFile = planFilesOf(projectId, episodeId);
  const canvas = parseCanvasDocument((await readFile('canvas.json')) ?? '') ?? { nodes: [], edges: [] };
  const removed = listRemovedShots(canvas);
  const targets = targetsOfShots(collectCanvasEdges(canvas.edges));
  const prompted = new Set(
    readPlannedAssets((await readFile('assets-prompts.md')) ?? '').map(({ shotId }) => shotId),
  );
  const begun = new Set(
    collectCanvasNodes(canvas.nodes).flatMap((board) =>
      collectStoryboardShots(board).flatMap(({ id }) =>
        prompted.has(id) && targets(board.id, id).length === 0 ? [] : id,
      ),
    ),
  );
  const planned = readPlannedShots((await readFile('storyboard.md')) ?? '');
  return planned.flatMap(({ shots }) => [...shots.keys()].filter((id) => !removed.has(id) && !begun.has(id)));
}
