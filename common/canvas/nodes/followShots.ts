import { textOf } from '../../json';
import type { StoryboardShot } from '../../storyboard';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  indexById,
  nodesOfShots,
  type RawGraph,
  shotOfLink,
} from '../canvasGraph';
import { joinFilmPrompt, splitFilmPrompt } from './filmPrompt';
import { followLine, VOICE_TYPES } from './followLines';

type Patch = Record<string, unknown>;

interface ChangedShot {
  key: string;
  board: string;
  old: StoryboardShot;
  now: StoryboardShot;
}

/**
 * After a change of shots in a storyboard: what the nodes take that say the same, by node. The voice speaks the new line,
 * picture and film show what is described now, and a film gets as long as its shot. One whose words somebody has written
 * anew keeps them.
 */
export function followShots(before: RawGraph, after: RawGraph): ReadonlyMap<string, Patch> {
  const found = new Map<string, Patch>();
  const changed = findChangedShots(before, after);
  if (changed.length === 0) return found;
  const nodes = collectCanvasNodes(after.nodes);
  const edges = collectCanvasEdges(after.edges);
  const shotOf = new Map(
    edges.flatMap((edge) => {
      const shot = shotOfLink(edge);
      return shot === undefined ? [] : [[edge.target, keyOf(edge.source, shot)] as const];
    }),
  );
  const nodesOfShot = nodesOfShots(edges);
  const seen = changed.map((shot) => ({ ...shot, nodes: nodesOfShot(shot.board, shot.now.id) }));
  for (const node of nodes) {
    const patch = VOICE_TYPES.includes(node.type)
      ? followLine(node, changed, shotOf.get(node.id))
      : seen.map((shot) => (shot.nodes.has(node.id) ? followSight(node, shot) : undefined)).find(Boolean);
    if (patch) found.set(node.id, patch);
  }
  return found;
}

const keyOf = (board: string, shot: string) => JSON.stringify([board, shot]);

function findChangedShots(before: RawGraph, after: RawGraph): ChangedShot[] {
  const boards = indexById(collectCanvasNodes(before.nodes).filter(({ type }) => type === 'storyboard'));
  return collectCanvasNodes(after.nodes).flatMap((board) => {
    const [old, now] = [boards.get(board.id)?.data?.shots, board.data?.shots];
    if (!Array.isArray(old) || !Array.isArray(now) || old === now) return [];
    // A key pressed changes one of many.
    const [same, left] = [new Set(old), new Set(now)];
    const shotsOf = (shots: unknown[]) => collectStoryboardShots({ ...board, data: { shots } });
    const known = new Map(shotsOf(old.filter((shot) => !left.has(shot))).map((shot) => [shot.id, shot]));
    return shotsOf(now.filter((shot) => !same.has(shot))).flatMap((shot) => {
      const was = known.get(shot.id);
      const isUnchanged =
        !was ||
        (was.dialogue === shot.dialogue && was.duration === shot.duration && sightOf(was) === sightOf(shot));
      return isUnchanged ? [] : [{ key: keyOf(board.id, shot.id), board: board.id, old: was, now: shot }];
    });
  });
}

/** What is seen in a shot, in the words of its storyboard. */
export const sightOf = ({ description, scene }: StoryboardShot) => description.trim() || scene.trim();

/** The size of the shot may stand before it, and the style behind. */
function replaceSight(text: string, from: string, to: string): string {
  const at = text.indexOf(from);
  // Between other words nobody would find an empty place again.
  if (at < 0 || (at > 0 && !to)) return text;
  const [before, behind] = [text.slice(0, at), text.slice(at + from.length)];
  const isWhole = /(^|[\s,;.:，；。：])$/.test(before) && /^($|[\s,;.，；。])/.test(behind);
  return isWhole ? before + to + behind : text;
}

function followSight({ type, data = {} }: GraphNode, { old, now }: ChangedShot): Patch | undefined {
  const before = textOf(data.prompt) ?? '';
  const [from, to] = [sightOf(old), sightOf(now)];
  const follow = (text: string) => replaceSight(text, from, to);
  if (type === 'aiImage') {
    const prompt = from === to ? before : follow(before);
    return prompt === before ? undefined : { prompt };
  }
  if (type !== 'aiVideo') return undefined;
  const [scene, motion] = splitFilmPrompt(before);
  const prompt = from === to ? before : joinFilmPrompt([follow(scene), follow(motion)]);
  // Films are ordered in whole seconds. A length that is typed anew is gone for a moment.
  const [was, is] = [Math.ceil(old.duration), Math.ceil(now.duration)];
  const isAsLong = was !== is && is > 0 && (was === 0 || Math.ceil(Number(data.duration)) === was);
  const patch = { ...(prompt !== before && { prompt }), ...(isAsLong && { duration: is }) };
  return Object.keys(patch).length > 0 ? patch : undefined;
}
