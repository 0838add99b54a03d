import { collectCanvasNodes, type GraphNode } from '../canvasGraph';
import { isCanvasNodeType } from '../nodes/kinds';
import { normalizeNodeData } from '../nodes/normalizeNodeData';

/** What agents plan for a node and users may put in other words; the shots of a storyboard are among it. */
export interface NodeWords {
  id: string;
  [field: string]: unknown;
}

export const TEXT_FIELDS: readonly string[] = [
  'prompt',
  'text',
  'content',
  'caption',
  'lyrics',
  'scriptText',
];
const WORDS = ['label', ...TEXT_FIELDS, 'voice', 'duration', 'shots'];

export function readWords(nodes: unknown): NodeWords[] {
  return collectCanvasNodes(nodes).map(wordsOfNode);
}

/** In normal form: a file that a window has saved says the same. */
export function wordsOfNode({ id, type, data }: GraphNode): NodeWords {
  const normal = isCanvasNodeType(type) ? normalizeNodeData(type, data, id) : {};
  // How long somebody talks follows from the sound, and nobody can type it.
  const isTyped = (field: string) => field !== 'duration' || type !== 'digitalHuman';
  const words = Object.entries(normal).filter(
    ([field, value]) => WORDS.includes(field) && value !== undefined && isTyped(field),
  );
  return { id, ...Object.fromEntries(words) };
}
