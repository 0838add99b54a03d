import { isSame, textOf } from '../../json';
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
  targetsOfShots,
} from '../canvasGraph';
import { joinFilmPrompt, splitFilmPrompt } from './filmPrompt';

type Patch = Record<string, unknown>;

interface ChangedShot {
  key: string;
  board: string;
  old: StoryboardShot;
  now: StoryboardShot;
}

export const VOICE_TYPES: readonly (string | undefined)[] = ['aiAudio', 'aiVoiceClone'];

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

function followLine(node: GraphNode, changed: ChangedShot[], shot: string | undefined): Patch | undefined {
  const [field, words] = spokenWords(node);
  const change = changed.find(({ key, old, now }) => {
    if (old.dialogue === now.dialogue || old.dialogue !== words) return false;
    // One without a link to a row is known by its words alone.
    return shot ? shot === key : old.dialogue && now.dialogue;
  });
  return change && { [field]: change.now.dialogue };
}

/**
 * The same for voices that speak several lines of a storyboard: they take the changed ones in, where the old words stand
 * there exactly once. `left` are those that still say something else, or in another order.
 */
export function followLines(
  before: RawGraph,
  after: RawGraph,
): { found: ReadonlyMap<string, Patch>; left: GraphNode[] } {
  const found = new Map<string, Patch>();
  const left: GraphNode[] = [];
  const old = indexById(collectCanvasNodes(before.nodes));
  const nodes = collectCanvasNodes(after.nodes);
  const voices = nodes.filter(({ type }) => VOICE_TYPES.includes(type));
  const edges = collectCanvasEdges(after.edges);
  for (const board of nodes) {
    const [were, are] = [linesOf(old.get(board.id)), linesOf(board)];
    if (were.size === 0 || isSame([...were], [...are])) continue;
    const targets = new Set(edges.flatMap(({ source, target }) => (source === board.id ? target : [])));
    const linked = voices.filter(({ id }) => targets.has(id));
    for (const voice of voices) {
      const [field, words] = spokenWords(voice);
      const known = old.get(voice.id);
      // Whoever has changed the voice himself knows what it says.
      if (!known || spokenWords(known)[1] !== words) continue;
      const lines = [...were.values()];
      const own = lines.filter((line) => words.includes(line));
      const isForAll = own.length === lines.length || (linked.length === 1 && linked[0] === voice);
      if (lines.includes(words.trim()) || (own.length < 2 && !isForAll)) continue;
      const spoken = replaceLines(words, were, are);
      if (spoken !== words && spoken.trim()) found.set(voice.id, { [field]: spoken });
      const wanted = [...are].flatMap(([id, line]) =>
        isForAll || own.includes(were.get(id) ?? '') ? line : [],
      );
      if (!saysInOrder(spoken, wanted)) left.push(voice);
    }
  }
  return { found, left };
}

/** By shot; those that are silent are missing. */
function linesOf(board: GraphNode | undefined): ReadonlyMap<string, string> {
  const lines = (board ? collectStoryboardShots(board) : []).map(
    ({ id, dialogue }) => [id, dialogue.trim()] as const,
  );
  return new Map(lines.filter(([, line]) => line));
}

function replaceLines(
  words: string,
  were: ReadonlyMap<string, string>,
  are: ReadonlyMap<string, string>,
): string {
  const lines = [...were.values()].filter((line) => words.includes(line));
  const places = [...were].flatMap(([id, from]) => {
    const [to, at] = [are.get(id) ?? '', words.indexOf(from)];
    // "Yes." is not said where "Oh yes." is.
    const isPart = lines.some((line) => line !== from && line.includes(from));
    return from === to || at < 0 || at !== words.lastIndexOf(from) || isPart ? [] : [{ from, to, at }];
  });
  // From the end, so that the places before stay where they are.
  return places
    .sort((one, other) => other.at - one.at)
    .reduce((text, { from, to, at }) => text.slice(0, at) + to + text.slice(at + from.length), words);
}

function saysInOrder(words: string, lines: readonly string[]): boolean {
  let end = 0;
  return lines.every((line) => {
    const at = words.indexOf(line, end);
    end = at + line.length;
    return at >= 0;
  });
}

/**
 * The same the other way round, after the user has given a voice other words: what its storyboard takes, by node. A shot
 * that had the old ones as its line has the new ones, and its caption says what is heard.
 */
export function followVoice(
  before: GraphNode | undefined,
  after: GraphNode | undefined,
  canvas: RawGraph,
): ReadonlyMap<string, Patch> {
  const found = new Map<string, Patch>();
  if (!before || !after || !VOICE_TYPES.includes(after.type)) return found;
  const [[, from], [, to]] = [spokenWords(before), spokenWords(after)];
  if (from === to) return found;
  const rows = targetsOfShots(collectCanvasEdges(canvas.edges).filter(({ target }) => target === after.id));
  for (const board of collectCanvasNodes(canvas.nodes)) {
    const shots = board.data?.shots;
    if (!Array.isArray(shots)) continue;
    const speaks = (shot: StoryboardShot) => shot.dialogue === from && rows(board.id, shot.id).length > 0;
    if (!shots.some(speaks)) continue;
    found.set(board.id, { shots: shots.map((shot) => (speaks(shot) ? { ...shot, dialogue: to } : shot)) });
  }
  return found;
}

/** Agents write `text`. */
export function spokenWords({ data = {} }: GraphNode): ['prompt' | 'text', string] {
  const prompt = textOf(data.prompt) ?? '';
  const text = textOf(data.text) ?? '';
  return !prompt.trim() && text ? ['text', text] : ['prompt', prompt];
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
  const isAsLong = was !== is && is > 0 && (was === 0 || Number(data.duration) === was);
  const patch = { ...(prompt !== before && { prompt }), ...(isAsLong && { duration: is }) };
  return Object.keys(patch).length > 0 ? patch : undefined;
}
