import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  listRemovedShots,
  parseCanvasDocument,
  readRemovedMedia,
  targetsOfShots,
} from '../../common/canvas';
import { readPlannedAssets, readPlannedShots } from '../projects';
import { planFilesOf } from './fillFromPlan';

/** The planned shots that a canvas lacks, and those with prompts of which it has nothing but their row. */
export async function listUnbegunShots(projectId: string, episodeId?: string): Promise<string[]> {
  return (await compareWithPlan(projectId, episodeId)).unbegun;
}

/**
 * The same of a canvas that has other shots of its plan: whoever was building it was broken off. One that has none was made
 * from something else.
 */
export async function listLeftOutShots(projectId: string, episodeId?: string): Promise<string[]> {
  const { planned, unbegun } = await compareWithPlan(projectId, episodeId);
  return unbegun.length < planned.length ? unbegun : [];
}

export async function isHalfBuilt(projectId: string, episodeId?: string): Promise<boolean> {
  return (await listLeftOutShots(projectId, episodeId)).length > 0;
}

async function compareWithPlan(projectId: string, episodeId?: string) {
  const readFile = planFilesOf(projectId, episodeId);
  const canvas = parseCanvasDocument((await readFile('canvas.json')) ?? '') ?? { nodes: [], edges: [] };
  const removed = listRemovedShots(canvas);
  const isRemoved = readRemovedMedia(canvas);
  const targets = targetsOfShots(collectCanvasEdges(canvas.edges));
  const prompted = new Set(
    readPlannedAssets((await readFile('assets-prompts.md')) ?? '').flatMap(({ shotId, assetType }) =>
      isRemoved(shotId, assetType) ? [] : shotId,
    ),
  );
  const begun = new Set(
    collectCanvasNodes(canvas.nodes).flatMap((board) =>
      collectStoryboardShots(board).flatMap(({ id }) =>
        prompted.has(id) && targets(board.id, id).length === 0 ? [] : id,
      ),
    ),
  );
  const planned = readPlannedShots((await readFile('storyboard.md')) ?? '')
    .flatMap(({ shots }) => [...shots.keys()])
    .filter((id) => !removed.has(id));
  return { planned, unbegun: planned.filter((id) => !begun.has(id)) };
}
