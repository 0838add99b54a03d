import { type CanvasNode, parseCanvasDocument } from '../../../common/canvas';
import { type PlaceFields, placeKey } from '../../../common/project';
import { readRegularText, writeJsonAtomic } from '../../../platform/files';
import { locateCanvas } from '../record/placeFiles';
import { isLastForCanvas, withCanvasLock } from './changeFiles';

type Change = (node: CanvasNode) => CanvasNode | undefined;

interface AskedChange {
  nodeId: string;
  change: Change;
  end(isChanged: boolean): void;
  fail(error: unknown): void;
}

interface Turn {
  changes: AskedChange[];
  work: () => Promise<void>;
}

/** By canvas: what waits for its lock. */
const waiting = new Map<string, Turn>();

/**
 * Changes one node of a stored canvas. `change` answers nothing for a node that it is not meant for. Answers
 * whether the canvas was changed: it may be gone, unreadable, or without the node by now. Thousands of jobs may end at
 * once: those that wait for the same canvas, and for nobody else, are written together.
 */
export function changeCanvasNode(
  { nodeId, ...place }: PlaceFields & { nodeId: string },
  change: Change,
): Promise<boolean> {
  return new Promise((end, fail) => {
    const key = placeKey(place);
    const own = { nodeId, change, end, fail };
    const last = waiting.get(key);
    if (last && isLastForCanvas(place.projectId, last.work)) {
      last.changes.push(own);
      return;
    }
    const changes = [own];
    const work = () => changeNodes(place, changes);
    waiting.set(key, { changes, work });
    withCanvasLock(place.projectId, work)
      .catch((error) => {
        for (const { fail } of changes) fail(error);
      })
      .finally(() => {
        if (waiting.get(key)?.work === work) waiting.delete(key);
      });
  });
}

async function changeNodes(
  { projectId, episodeId }: PlaceFields,
  changes: readonly AskedChange[],
): Promise<void> {
  const endAll = () => {
    for (const { end } of changes) end(false);
  };
  // Under the lock too: finding the place takes a moment, and of two results the later call's must stay.
  const canvasFile = await locateCanvas(projectId, episodeId).catch((error) => {
    console.warn('[canvas-patch] unsafe projectId:', projectId, error);
  });
  if (!canvasFile) return endAll();
  const path = canvasFile.absolutePath;
  const text = await readRegularText(path).catch(() => undefined);
  if (text === undefined) {
    console.warn('[canvas-patch] canvas.json missing:', projectId);
    return endAll();
  }
  const canvas = parseCanvasDocument(text);
  if (!canvas) {
    console.error('[canvas-patch] invalid JSON:', projectId);
    return endAll();
  }
  const nodes = [...canvas.nodes] as (CanvasNode | null)[];
  const places = new Map<string | undefined, number>();
  nodes.forEach((node, at) => {
    if (!places.has(node?.id)) places.set(node?.id, at);
  });
  const written: AskedChange[] = [];
  for (const one of changes) {
    const at = places.get(one.nodeId) ?? -1;
    try {
      const changed = nodes[at] && one.change(nodes[at]);
      if (changed) {
        nodes[at] = changed;
        written.push(one);
      } else one.end(false);
    } catch (error) {
      one.fail(error);
    }
  }
  if (written.length === 0) return;
  await writeJsonAtomic(path, { ...canvas, nodes });
  for (const { end } of written) end(true);
}
