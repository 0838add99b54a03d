import {
  type CanvasEnvelope,
  type CanvasNode,
  followFrame,
  hasMediaOfShots,
  parseCanvasDocument,
} from '../../../common/canvas';
import { isSame } from '../../../common/json';
import { episodeOf, type Place, placeAtWork, placeOf } from '../../../common/project';
import { findEpisode } from '../../../common/series';
import {
  ASPECT_RATIOS,
  type AspectRatio,
  VISUAL_SPEC_FILE_NAME,
  type VisualSpec,
} from '../../../common/visualSpec';
import { readTextIfThere, writeJsonAtomic } from '../../../platform/files';
import { withCanvasLock } from '../files/changeFiles';
import { changeOrigins, type Origins, printOfLook, readOrigins } from '../plan/OriginsFile';
import { fileOf } from '../record/placeFiles';
import { readProjectById } from '../record/projectRecord';

interface NewFrame {
  /** The spec as it was. */
  before: VisualSpec;
  to: AspectRatio;
  /** Whose shots are meant; else the episode that is open. */
  episodeId?: string;
}

/**
 * Gives the pictures and films of the shots the new frame of the project. In a series those of the episode at work, and of
 * each that has no media yet: what is finished elsewhere should not have to be paid for again.
 */
export async function reframeShots(projectId: string, { episodeId, ...frame }: NewFrame): Promise<void> {
  const project = await readProjectById(projectId);
  if (!project) return;
  const open = placeAtWork(project, findEpisode(project, episodeId)?.id);
  const places =
    open.scope === 'episode' ? (project.episodes ?? []).map(({ id }) => placeOf(project, id)) : [open];
  for (const place of places) {
    // A broken canvas of one episode holds up no other; who opens it is told.
    await reframeCanvas(place, { isOpen: isSame(place, open), ...frame }).catch(console.warn);
  }
}

async function reframeCanvas(
  place: Place,
  { isOpen, before, to }: NewFrame & { isOpen: boolean },
): Promise<void> {
  const path = fileOf(place, 'canvas.json').absolutePath;
  const isDone = await withCanvasLock(place.projectId, async () => {
    const text = await readTextIfThere(path);
    // One that is still to be built gets the frame of that day.
    if (!text?.trim()) return true;
    const canvas = parseCanvasDocument(text);
    if (!canvas) return false;
    // It keeps its frame, and nothing of it is behind.
    if (!isOpen && hasMediaOfShots(canvas)) return true;
    const found = findNewFrames(canvas, { before, to, isEpisode: episodeOf(place) !== undefined });
    if (found.size === 0) return true;
    const nodes = (canvas.nodes as (CanvasNode | null)[]).map((node) => {
      const frame = node && found.get(node.id);
      return frame ? { ...node, data: { ...node.data, ...frame } } : node;
    });
    await writeJsonAtomic(path, { ...canvas, nodes });
    return true;
  });
  if (isDone) await keepFrameKnown(place, before, to);
}

/**
 * An episode that kept its media at an earlier change has the frame of that time, which most of its shots show. What it got
 * since then has that of the series.
 */
function findNewFrames(
  canvas: CanvasEnvelope,
  { before, to, isEpisode }: NewFrame & { isEpisode: boolean },
): ReturnType<typeof followFrame> {
  const old = [before.aspectRatio, ...(isEpisode ? ASPECT_RATIOS : [])];
  const found = old.map((from) => ({ from, frames: followFrame(canvas, from, to) }));
  const most = found.reduce((best, other) => (other.frames.size > best.frames.size ? other : best));
  return new Map([found[0]!, most].flatMap(({ from, frames }) => (from === to ? [] : [...frames])));
}

/** Its documents have followed the change of the frame, and nobody need be sent for it. */
async function keepFrameKnown(place: Place, before: VisualSpec, to: AspectRatio): Promise<void> {
  const now = printOfLook({ ...before, aspectRatio: to });
  const old = ASPECT_RATIOS.map((aspectRatio) => printOfLook({ ...before, aspectRatio }));
  const episodeId = episodeOf(place);
  const isOld = ({ from }: Origins[string]) => {
    const known = from[VISUAL_SPEC_FILE_NAME];
    return known !== undefined && known !== now && old.includes(known);
  };
  if (!Object.values(await readOrigins(place.projectId, episodeId)).some(isOld)) return;
  await changeOrigins(place.projectId, episodeId, (origins) => {
    const follow = (origin: Origins[string]) =>
      isOld(origin) ? { ...origin, from: { ...origin.from, [VISUAL_SPEC_FILE_NAME]: now } } : origin;
    return Object.fromEntries(Object.entries(origins).map(([name, origin]) => [name, follow(origin)]));
  });
}
