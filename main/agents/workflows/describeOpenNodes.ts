import {
  type Canvas,
  type CanvasNode,
  countNodes,
  findMediaToMake,
  indexById,
  kindsOrderedBy,
  linkSources,
  nodeDisplayLabel,
  orderOfMaking,
  shotOfLink,
} from '../../../common/canvas';
import { textOf } from '../../../common/json';

/** The kinds that the asset agent orders or writes, in the order in which it should. */
const KINDS = [...kindsOrderedBy('agent'), 'aiText'] as const;
/** The agent looks for a sound, or writes, by what these say; the others are ordered by their id alone. */
const WITH_PROMPT: readonly string[] = ['aiSfx', 'aiText'];

/** For an agent that has ended its turn: those of these nodes that nobody has ordered; empty when there are none. */
export function describeLeftNodes(canvas: Canvas, wanted: ReadonlySet<string>): string {
  const left = new Set(findLeftNodes(canvas).filter((id) => wanted.has(id)));
  const list = describeOpenNodes(canvas, left);
  return (
    list && `Your turn is over, but these nodes have not been ordered. Order each of them now.\n\n${list}`
  );
}

/** The nodes for which no order was even tried. */
export function findLeftNodes(canvas: Canvas): string[] {
  const { missing, outdated } = findMediaToMake(canvas);
  const failed = new Set(canvas.nodes.filter(({ data }) => data.status === 'error').map(({ id }) => id));
  return [...missing, ...outdated].filter((id) => !failed.has(id));
}

/** The nodes that an agent is to order or to write, in that order. */
export function listOpenNodes(canvas: Canvas): CanvasNode[] {
  const { open } = countNodes(canvas);
  return KINDS.flatMap((kind) => {
    const ids = new Set(open[kind]);
    const nodes = canvas.nodes.filter(({ id }) => ids.has(id));
    return kind === 'aiImage' ? sharedFirst(nodes, canvas) : nodes;
  });
}

/**
 * Tells an agent of the open nodes, or of some of them: it would else read the whole canvas to find them. Empty when there
 * are none.
 */
export function describeOpenNodes(canvas: Canvas, some?: ReadonlySet<string>): string {
  const nodes = listOpenNodes(canvas).filter(({ id }) => !some || some.has(id));
  const lines = nodes.map((node) => {
    const prompt = WITH_PROMPT.includes(node.type) ? textOf(node.data.prompt) : undefined;
    return `- ${node.type} ${node.id} (${nodeDisplayLabel(node)})${prompt ? `: ${prompt}` : ''}`;
  });
  return lines.length > 0 ? `Open nodes, in the order in which to order them:\n${lines.join('\n')}` : '';
}

/** A picture comes behind those that are its references. People of a series are found by their names, without a link. */
function sharedFirst(nodes: CanvasNode[], { nodes: all, edges }: Canvas): CanvasNode[] {
  const ofShots = new Set(edges.flatMap((edge) => (shotOfLink(edge) === undefined ? [] : edge.target)));
  const byId = indexById(nodes);
  const sources = linkSources(all, edges);
  const makersOf = (id: string) =>
    (sources.get(id) ?? []).flatMap(({ node }) => (byId.has(node.id) ? node.id : []));
  const shared = [...byId.keys()].filter((id) => !ofShots.has(id));
  return orderOfMaking([...shared, ...byId.keys()], makersOf).ids.map((id) => byId.get(id)!);
}
