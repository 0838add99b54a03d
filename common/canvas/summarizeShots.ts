import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  indexById,
  nodesOfShots,
} from './canvasGraph';
import { findOutdated } from './media/madeFrom';
import { findUnused } from './media/unused';
import { type AiNodeType, isAiNodeType, nodeHasResult } from './nodes/kinds';

/** What a user calls that which a node makes. */
export type MediumName = 'picture' | 'film' | 'voice' | 'sound' | 'music' | 'text';

export const MEDIUM_NAMES: Record<AiNodeType, MediumName> = {
  aiImage: 'picture',
  aiVideo: 'film',
  aiVideoUpscale: 'film',
  digitalHuman: 'film',
  ltxDirector: 'film',
  quorvelStudio: 'film',
  aiAudio: 'voice',
  aiVoiceClone: 'voice',
  aiMultiDialogue: 'voice',
  aiSfx: 'sound',
  aiMusic: 'music',
  aiText: 'text',
  imageReversePrompt: 'text',
};

/** A shot as its user judges it before money is spent on it. */
export interface ShotSummary {
  /** Missing for what belongs to no shot. */
  title?: string;
  seconds?: number;
  /** What is still to be made for it. */
  makes: MediumName[];
}

/** The shots of a canvas in their order, each with what its nodes will make; at the end what the whole film gets. */
export function summarizeShots(canvas: { nodes: unknown; edges: unknown }): ShotSummary[] {
  const nodes = collectCanvasNodes(canvas.nodes);
  const edges = collectCanvasEdges(canvas.edges);
  const byId = indexById(nodes);
  const outdated = findOutdated(canvas);
  const unused = findUnused(canvas);
  const toMake = nodes.filter((node) => outdated.has(node.id) || (isToBeMade(node) && !unused.has(node.id)));
  const left = new Set(toMake.map(({ id }) => id));
  const take = (ids: Iterable<string>) =>
    [...ids].flatMap((id) => {
      const type = byId.get(id)?.type;
      return left.delete(id) && isAiNodeType(type) ? [MEDIUM_NAMES[type]] : [];
    });

  const nodesOfShot = nodesOfShots(edges);
  const shots = nodes.flatMap((storyboard) =>
    collectStoryboardShots(storyboard).map(({ id, description, scene, duration }): ShotSummary => {
      const makes = take(nodesOfShot(storyboard.id, id));
      return { title: description || scene || id, seconds: duration || undefined, makes };
    }),
  );
  const others = take([...left]);
  return others.length > 0 ? [...shots, { makes: others }] : shots;
}

function isToBeMade({ type, data = {} }: GraphNode): boolean {
  return isAiNodeType(type) && !nodeHasResult(type, data);
}
