import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  nodesOfShots,
  type RawGraph,
} from './canvasGraph';
import { readFilmPress } from './media/readFilmPress';
import { type MediaFacts, readMediaState } from './media/readMediaState';
import type { AiNodeType } from './nodes/kinds';

/** What a user calls that which a node makes. "audio" is a sound of which nobody knows whether it speaks. */
export type MediumName = 'picture' | 'film' | 'voice' | 'sound' | 'music' | 'audio' | 'text';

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
  /** What the press for the film will make for it. */
  makes: MediumName[];
}

/** The shots of a canvas in their order, each with what its nodes will make; at the end what the whole film gets. */
export function summarizeShots(canvas: RawGraph, facts?: MediaFacts): ShotSummary[] {
  const { media, texts } = readFilmPress(readMediaState(canvas, facts));
  const left = new Map([...media, ...texts].map(({ id, type }) => [id, MEDIUM_NAMES[type]]));
  const take = (ids: Iterable<string>) =>
    [...ids].flatMap((id) => {
      const name = left.get(id);
      return left.delete(id) && name ? [name] : [];
    });

  const nodesOfShot = nodesOfShots(collectCanvasEdges(canvas.edges));
  const shots = collectCanvasNodes(canvas.nodes).flatMap((storyboard) =>
    collectStoryboardShots(storyboard).map(({ id, description, scene, duration }): ShotSummary => {
      const makes = take(nodesOfShot(storyboard.id, id));
      return { title: description || scene || id, seconds: duration || undefined, makes };
    }),
  );
  const others = take([...left.keys()]);
  return others.length > 0 ? [...shots, { makes: others }] : shots;
}
