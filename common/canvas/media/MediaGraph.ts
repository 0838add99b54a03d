import { isPlainObject } from '../../json';
import { groupBy } from '../../lists';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  type GraphEdge,
  type GraphNode,
  indexById,
  type RawGraph,
} from '../canvasGraph';
import { madeMediumOf } from '../nodes/kinds';

/** What the sources of a medium are looked up in. */
export interface MediaGraph {
  nodeOf(id: string): GraphNode | undefined;
  /** The nodes that lead to another, in the order of the links. */
  linkedTo(id: string): GraphNode[];
  /** The node that has made what lies at an address. */
  makerOf(url: string): GraphNode | undefined;
}

export interface WholeGraph extends MediaGraph {
  nodes: readonly GraphNode[];
  edges: readonly GraphEdge[];
}

/** For who asks for all nodes. */
export function readGraph(canvas: RawGraph): WholeGraph {
  const nodes = collectCanvasNodes(canvas.nodes);
  const edges = collectCanvasEdges(canvas.edges);
  const byId = indexById(nodes);
  const links = groupBy(edges, ({ target }) => target);
  const makers = new Map<string, GraphNode>();
  for (const node of nodes) {
    const url = madeMediumOf(node);
    if (url) makers.set(url, node);
  }
  return {
    nodes,
    edges,
    nodeOf: (id) => byId.get(id),
    linkedTo: (id) => (links.get(id) ?? []).flatMap(({ source }) => byId.get(source) ?? []),
    makerOf: (url) => makers.get(url),
  };
}

/** For who asks for one node, perhaps for hundreds one after the other: the rest of the canvas is not read. */
export function lookInto(canvas: RawGraph): MediaGraph {
  const nodes: unknown[] = Array.isArray(canvas.nodes) ? canvas.nodes : [];
  const edges: unknown[] = Array.isArray(canvas.edges) ? canvas.edges : [];
  const find = (isWanted: (node: Record<string, unknown>) => boolean) =>
    collectCanvasNodes([nodes.findLast((node) => isPlainObject(node) && isWanted(node))])[0];
  const nodeOf = (id: string) => find((node) => node.id === id);
  return {
    nodeOf,
    linkedTo: (id) => {
      const links = edges.filter((edge) => isPlainObject(edge) && edge.target === id);
      return collectCanvasEdges(links).flatMap(({ source }) => nodeOf(source) ?? []);
    },
    makerOf: (url) =>
      find(
        ({ type, data }) =>
          typeof type === 'string' && isPlainObject(data) && madeMediumOf({ type, data }) === url,
      ),
  };
}
