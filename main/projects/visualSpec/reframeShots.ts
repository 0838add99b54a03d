import {
  type CanvasNode,
  collectCanvasNodes,
  followFrame,
  holdsMedia,
  parseCanvasDocument,
} from '../../../common/canvas';
import { isSame } from '../../../common/json';
import { episodeOf, type Place, placeAtWork, placeOf } from '../../../common/project';
import { type AspectRatio, VISUAL_SPEC_FILE_NAME, type VisualSpec } from '../../../common/visualSpec';
import { readTextIfThere, writeJsonAtomic } from '../../../platform/files';
import { withCanvasLock } from '../files/changeFiles';
import { changeOrigins, type Origins, printOfLook, readOrigins } from '../plan/OriginsFile';
import { fileOf } from '../record/placeFiles';
import { readProjectById } from '../record/projectRecord';

/**
 * Gives the pictures and films of the shots the new frame of the project. In a series those of the episode at work, and of
 * each that has no media yet: what is finished elsewhere should not have to be paid for again.
 */
export async function reframeShots(projectId: string, before: VisualSpec, to: AspectRatio): Promise<void> {
  const project = await readProjectById(projectId);
  if (!project) return;
  const open = placeAtWork(project);
  const places =
    open.scope === 'episode' ? (project.episodes ?? []).map(({ id }) => placeOf(project, id)) : [open];
  for (const place of places) {
    // A broken canvas of one episode holds up no other; who opens it is told.
    await reframeCanvas(place, { isOpen: isSame(place, open), before, to }).catch(console.warn);
  }
}

async function reframeCanvas(
  place: Place,
  { isOpen, before, to }: { isOpen: boolean; before: VisualSpec; to: AspectRatio },
): Promise<void> {
  const path = fileOf(place, 'canvas.json').absolutePath;
  const isDone = await withCanvasLock(place.projectId, async () => {
    const canvas = parseCanvasDocument((await readTextIfThere(path)) ?? '');
    if (!canvas || (!isOpen && holdsMedia(collectCanvasNodes(canvas.nodes)))) return false;
    const found = followFrame(canvas, before.aspectRatio, to);
    if (found.size === 0) return true;
    const nodes = (canvas.nodes as (CanvasNode | null)[]).map((node) => {
      const frame = node && found.get(node.id);
      return frame ? { ...node, data: { ...node.data, ...frame } } : node;
    });
    await writeJsonAtomic(path, { ...canvas, nodes });
    return true;
  });
  if (!isDone) return;
  // They follow the new frame now, and nobody need be sent for it.
  const [old, now] = [printOfLook(before), printOfLook({ ...before, aspectRatio: to })];
  const episodeId = episodeOf(place);
  const isOld = ({ from }: Origins[string]) => from[VISUAL_SPEC_FILE_NAME] === old;
  if (!Object.values(await readOrigins(place.projectId, episodeId)).some(isOld)) return;
  await changeOrigins(place.projectId, episodeId, (origins) => {
    const follow = (origin: Origins[string]) =>
      isOld(origin) ? { ...origin, from: { ...origin.from, [VISUAL_SPEC_FILE_NAME]: now } } : origin;
    return Object.fromEntries(Object.entries(origins).map(([name, origin]) => [name, follow(origin)]));
  });
}
