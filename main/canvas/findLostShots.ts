import { listRemovedShots, parseCanvasDocument } from '../../common/canvas';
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
  const planned = new Set(
    fileName === 'storyboard.md' ? [] : shotsOf((await readFile('storyboard.md')) ?? ''),
  );
  const isThere = (id: string) => !removed?.has(id) && (planned.size === 0 || planned.has(id));
  const [before, next] = [new Set(read(texts.before).filter(isThere)), new Set(read(texts.next))];
  const lost = [...before].filter((id) => !next.has(id));
  const hasNew = [...next].some((id) => !before.has(id));
  return { lost, isOdd: lost.length > 0 && (hasNew || lost.length > before.size / 2) };
}
