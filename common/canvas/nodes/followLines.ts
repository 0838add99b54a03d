import { textOf } from '../../json';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
} from '../canvasGraph';

interface Graph {
  nodes: unknown;
  edges?: unknown;
}

const VOICES: readonly (string | undefined)[] = ['aiAudio', 'aiVoiceClone'];

/**
 * After a change of lines in a storyboard: what the voices take that spoke them, by node. One whose words somebody has
 * written anew keeps them.
 */
export function findNewLines(before: Graph, after: Graph): ReadonlyMap<string, Record<string, string>> {
  const linesBefore = new Map(readLines(before).map(({ key, line }) => [key, line]));
  const changed = readLines(after).flatMap(({ key, line }) => {
    const old = linesBefore.get(key);
    return old === undefined || old === line ? [] : [{ key, old, line }];
  });
  const found = new Map<string, Record<string, string>>();
  if (changed.length === 0) return found;
  const shotOf = new Map(
    collectCanvasEdges(after.edges).flatMap(({ source, sourceHandle, target }) =>
      sourceHandle?.startsWith('shot-') ? [[target, keyOf(source, sourceHandle.slice(5))] as const] : [],
    ),
  );
  for (const node of collectCanvasNodes(after.nodes)) {
    if (!VOICES.includes(node.type)) continue;
    const [field, words] = wordsOf(node);
    const shot = shotOf.get(node.id);
    // One without a link to a row is known by its words alone.
    const change = changed.find(({ key, old, line }) => old === words && (shot ? shot === key : old && line));
    if (change) found.set(node.id, { [field]: change.line });
  }
  return found;
}

const keyOf = (board: string, shot: string) => JSON.stringify([board, shot]);

function readLines({ nodes }: Graph): { key: string; line: string }[] {
  return collectCanvasNodes(nodes).flatMap((board) =>
    collectStoryboardShots(board).map(({ id, dialogue }) => ({ key: keyOf(board.id, id), line: dialogue })),
  );
}

/** Agents write `text`. */
function wordsOf({ data = {} }: GraphNode): ['prompt' | 'text', string] {
  const prompt = textOf(data.prompt) ?? '';
  const text = textOf(data.text) ?? '';
  return !prompt.trim() && text ? ['text', text] : ['prompt', prompt];
}
