import {
  type Canvas,
  type CanvasNode,
  countNodes,
  linkSources,
  nodeDisplayLabel,
} from '../../../common/canvas';
import { textOf } from '../../../common/json';

/** The kinds that the asset agent orders or writes, in the order in which it should. */
const KINDS = ['aiImage', 'aiVideo', 'aiAudio', 'aiSfx', 'aiText'] as const;
/** The agent looks for a sound, or writes, by what these say; the others are ordered by their id alone. */
const WITH_PROMPT: readonly string[] = ['aiSfx', 'aiText'];

/** The nodes that are still to be made, for an agent that would else read the whole canvas to find them. */
export function describeOpenNodes(canvas: Canvas): string {
  const { open } = countNodes(canvas);
  const lines = KINDS.flatMap((kind) => {
    const nodes = canvas.nodes.filter(({ id }) => open[kind]?.includes(id));
    return (kind === 'aiImage' ? sharedFirst(nodes, canvas) : nodes).map((node) => {
      const prompt = WITH_PROMPT.includes(kind) ? textOf(node.data.prompt) : undefined;
      return `- ${kind} ${node.id} (${nodeDisplayLabel(node)})${prompt ? `: ${prompt}` : ''}`;
    });
  });
  return lines.length > 0
    ? `Open nodes, in the order in which to order them:\n${lines.join('\n')}`
    : 'No node is open: there is nothing to order.';
}

/** A picture comes behind those that are its references. */
function sharedFirst(nodes: CanvasNode[], { nodes: all, edges }: Canvas): CanvasNode[] {
  const sources = linkSources(all, edges);
  const sorted = new Set<CanvasNode>();
  const take = (node: CanvasNode, path: CanvasNode[]) => {
    // A circle has no beginning.
    if (sorted.has(node) || path.includes(node) || !nodes.includes(node)) return;
    for (const { node: source } of sources.get(node.id) ?? []) take(source, [...path, node]);
    sorted.add(node);
  };
  for (const node of nodes) take(node, []);
  return [...sorted];
}
