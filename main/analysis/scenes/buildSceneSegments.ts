import type { SceneSegment } from '../../../common/analysis';

const SHORTEST_SCENE_SEC = 1;

/** The scenes between cuts (ascending, in seconds). Flashes count as one cut, and what is too short joins its neighbour. */
export function buildSceneSegments(cuts: number[], duration: number, threshold: number): SceneSegment[] {
  const gap = threshold <= 8 ? 0.5 : threshold <= 20 ? 1 : 2;
  const kept: number[] = [];
  for (const cut of cuts) {
    if (kept.length === 0 || cut - kept.at(-1)! >= gap) kept.push(cut);
  }
  const scenes: { start: number; end: number }[] = [];
  let start = 0;
  for (const end of [...kept, duration]) {
    const last = scenes.at(-1);
    if (end - start >= SHORTEST_SCENE_SEC) scenes.push({ start, end });
    else if (last) last.end = end;
    // The first scene has only a following one to join.
    else continue;
    start = end;
  }
  if (scenes.length === 0) scenes.push({ start: 0, end: duration });
  return scenes.map((scene) => ({ ...scene, recommendFrame: scene.start + (scene.end - scene.start) / 2 }));
}
