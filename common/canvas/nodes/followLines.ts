import { isSame, textOf } from '../../json';
import type { StoryboardShot } from '../../storyboard';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  indexById,
  type RawGraph,
  targetsOfShots,
} from '../canvasGraph';

type Patch = Record<string, unknown>;

export const VOICE_TYPES: readonly (string | undefined)[] = ['aiAudio', 'aiVoiceClone'];

/** Agents write `text`. */
export function spokenWords({ data = {} }: GraphNode): ['prompt' | 'text', string] {
  const prompt = textOf(data.prompt) ?? '';
  const text = textOf(data.text) ?? '';
  return !prompt.trim() && text ? ['text', text] : ['prompt', prompt];
}

interface ChangedLine {
  /** Of its shot. */
  key: string;
  old: Pick<StoryboardShot, 'dialogue'>;
  now: Pick<StoryboardShot, 'id' | 'dialogue'>;
}

/**
 * What a voice takes that speaks one of the changed lines. `shot` is the key of that on whose row it hangs. When this falls
 * silent, no film uses the voice any more; it keeps its words, and speaks again with its shot.
 */
export function followLine(
  node: GraphNode,
  changed: readonly ChangedLine[],
  shot: string | undefined,
): Patch | undefined {
  const [field, words] = spokenWords(node);
  const change = changed.find(({ key, old, now }) => {
    if (old.dialogue === now.dialogue) return false;
    if (shot === key && !old.dialogue.trim() && node.data?.removedShot === now.id) return true;
    if (old.dialogue !== words) return false;
    // One without a link to a row is known by its words alone.
    return shot ? shot === key : old.dialogue && now.dialogue;
  });
  if (!change) return undefined;
  const { id, dialogue } = change.now;
  if (!dialogue.trim()) return { removedShot: id };
  return { [field]: dialogue, ...(node.data?.removedShot === id && { removedShot: undefined }) };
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
    const lines = [...were.values()];
    for (const voice of voices) {
      const [field, words] = spokenWords(voice);
      const known = old.get(voice.id);
      // Whoever has changed the voice himself knows what it says.
      if (!known || spokenWords(known)[1] !== words) continue;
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
