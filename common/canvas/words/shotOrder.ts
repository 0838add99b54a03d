import { isPlainObject, isSame } from '../../json';
import { collectCanvasNodes, indexById, type RawGraph } from '../canvasGraph';

/** Whichever shots are left are counted anew. */
export function inOrder<Shot>(shots: readonly Shot[]): Shot[] {
  return shots.map((shot, at) =>
    isPlainObject(shot) && shot.shotNumber !== at + 1 ? { ...shot, shotNumber: at + 1 } : shot,
  );
}

/** Puts the moved shots where their numbers say, those without one at the end. The others keep their order. */
export function placeByNumber(shots: readonly unknown[], moved: readonly unknown[]): unknown[] {
  const placed = shots.filter((shot) => !moved.includes(shot));
  for (const shot of moved.toSorted((one, other) => shotNumberOf(one) - shotNumberOf(other))) {
    placed.splice(shotNumberOf(shot) - 1, 0, shot);
  }
  return placed;
}

export function shotNumberOf(shot: unknown): number {
  const number = isPlainObject(shot) ? Number(shot.shotNumber) : 0;
  return number > 0 ? number : Number.MAX_SAFE_INTEGER;
}

/**
 * After an agent's edit: the storyboards whose shots came, went or moved, with these counted in their order. Whoever
 * changes nothing but numbers means another order.
 */
export function countShots(
  before: RawGraph,
  after: RawGraph,
): ReadonlyMap<string, { shots: readonly unknown[] }> {
  const boards = indexById(collectCanvasNodes(before.nodes));
  const idsOf = (shots: unknown[]) => shots.map((shot) => (isPlainObject(shot) ? shot.id : undefined));
  const found = new Map<string, { shots: readonly unknown[] }>();
  for (const { id, type, data } of collectCanvasNodes(after.nodes)) {
    const [old, now] = [boards.get(id)?.data?.shots, data?.shots];
    if (type !== 'storyboard' || !Array.isArray(old) || !Array.isArray(now)) continue;
    const isReordered = !isSame(idsOf(old), idsOf(now));
    const moved = isReordered ? [] : now.filter((shot, at) => shotNumberOf(shot) !== shotNumberOf(old[at]));
    if (isReordered || moved.length > 0) found.set(id, { shots: inOrder(placeByNumber(now, moved)) });
  }
  return found;
}
