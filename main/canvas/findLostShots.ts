import { listRemovedShots, parseCanvasDocument } from '../../common/canvas';
import { isGraphic } from '../../common/storyboard';
import { readPlannedAssets, readPlannedShots } from '../projects';
import { planFilesOf } from './fillFromPlan';

const shotsOf = (storyboard: string) =>
  readPlannedShots(storyboard).flatMap(({ shots }) => [...shots.keys()]);

const READERS: Record<string, (text: string) => string[]> = {
  'storyboard.md': shotsOf,
  'assets-prompts.md': (text) => readPlannedAssets(text).map(({ shotId }) => shotId),
};

/**
 * The shots that a file of the plan would lose with its next text. `isOdd` where that looks like a text that holds only the
 * changes: others have come, or more than half would go. What the film has lost already is no loss.
 */
export async function findLostShots(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  fileName: string,
  texts: { before: string; next: string },
): Promise<{ lost: string[]; isOdd: boolean }> {
  const read = Object.hasOwn(READERS, fileName) ? READERS[fileName] : undefined;
  if (!read) return { lost: [], isOdd: false };
  const readFile = planFilesOf(projectId, episodeId);
  const canvas = parseCanvasDocument((await readFile('canvas.json')) ?? '');
  const removed = canvas && listRemovedShots(canvas);
  const storyboard = fileName === 'storyboard.md' ? '' : ((await readFile('storyboard.md')) ?? '');
  const planned = new Map(readPlannedShots(storyboard).flatMap(({ shots }) => [...shots]));
  const isThere = (id: string) => {
    if (removed?.has(id)) return false;
    const type = planned.get(id);
    // A shot that has become a chart needs no prompt any more.
    return planned.size === 0 || (type !== undefined && !isGraphic(type));
  };
  const [before, next] = [new Set(read(texts.before).filter(isThere)), new Set(read(texts.next))];
  const lost = [...before].filter((id) => !next.has(id));
  const hasNew = [...next].some((id) => !before.has(id));
  return { lost, isOdd: lost.length > 0 && (hasNew || lost.length > before.size / 2) };
}
