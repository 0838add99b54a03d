import {
  type Canvas,
  type CanvasNode,
  indexById,
  kindsOrderedBy,
  linkSources,
  type MediaReading,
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
export function describeLeftNodes(canvas: Canvas, ids: readonly string[]): string {
  const list = describeOpenNodes(canvas, ids);
  return (
    list && `Your turn is over, but these nodes have not been ordered. Order each of them now.\n\n${list}`
  );
}

/**
 * Those of the nodes that are still to be made, or to be made anew once that is there from which they are: nobody has ordered
 * them yet.
 */
export function stillOpen(media: MediaReading, ids: Iterable<string>): string[] {
  return [...ids].filter((id) => {
    const { state, isPassing } = media.get(id) ?? {};
    return state === 'missing' || state === 'outdated' || isPassing;
  });
}

/** The same without those for which an order has failed. */
export function notTried({ nodes }: Canvas, ids: readonly string[]): string[] {
  const failed = new Set(nodes.flatMap(({ id, data }) => (data.status === 'error' ? id : [])));
  return ids.filter((id) => !failed.has(id));
}

/**
 * Tells an agent of the nodes that it is to order or to write, in that order: it would else read the whole canvas to find
 * them. Empty when there are none.
 */
export function describeOpenNodes(canvas: Canvas, ids: readonly string[]): string {
  const lines = inOrder(canvas, new Set(ids)).map((node) => {
    const prompt = WITH_PROMPT.includes(node.type) ? textOf(node.data.prompt) : undefined;
    return `- ${node.type} ${node.id} (${nodeDisplayLabel(node)})${prompt ? `: ${prompt}` : ''}`;
  });
  return lines.length > 0 ? `Open nodes, in the order in which to order them:\n${lines.join('\n')}` : '';
}

function inOrder(canvas: Canvas, ids: ReadonlySet<string>): CanvasNode[] {
  return KINDS.flatMap((kind) => {
    const nodes = canvas.nodes.filter(({ id, type }) => type === kind && ids.has(id));
    return kind === 'aiImage' ? sharedFirst(nodes, canvas) : nodes;
  });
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
