import { type Node, type NodeHandle, Position, useStoreApi } from '@xyflow/react';
import { type CSSProperties, useMemo } from 'react';
import { type CanvasNode, type CanvasNodeType, nodeDisplayLabel, plainStyle } from '../../common/canvas';
import { t, useTranslation } from '../language';
import { NODE_KINDS } from '../panels';
import { boxOf } from './openingViewport';

const HANDLE = 11;
/** So many nodes are drawn in one go to be measured: the next follow when their sizes have come. */
const AT_ONCE = 100;

/**
 * The nodes as the graph widget takes them. It draws every node once to learn its size and where its handles are, also
 * far out of sight. Where the size is known it is told both, until it draws the node and sees for itself. Of thousands
 * that hold words most count as about so large until their turn comes; the frames of groups cannot wait for that.
 */
export function useWidgetNodes(nodes: readonly CanvasNode[]): Node[] {
  const graph = useStoreApi();
  const { language } = useTranslation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: in another language they have other names
  const given = useMemo(() => new WeakMap<CanvasNode, Node>(), [language]);
  return useMemo(() => {
    const { nodeLookup } = graph.getState();
    const isKnown = ({ measured, hidden, type }: CanvasNode) => measured || hidden || type === 'nodeGroup';
    let room = AT_ONCE - nodes.filter((node) => given.has(node) && !isKnown(node)).length;
    return nodes.map((node) => {
      const known = given.get(node);
      if (known) return known;
      if (!isKnown(node) && !node.parentId && room-- <= 0)
        return withHandles({ ...drawable(node), measured: boxOf(node) });
      const isDrawn = nodeLookup.get(node.id)?.internals.handleBounds !== undefined;
      const told = isDrawn ? (drawable(node) as Node) : withHandles(drawable(node));
      given.set(node, told);
      return told;
    });
  }, [nodes, graph, given]);
}

/** The widget puts the style of a node on the page as it stands, and the file may come from a stranger. */
function drawable(node: CanvasNode): CanvasNode & Pick<Node, 'ariaLabel' | 'domAttributes'> {
  const { domAttributes } = node as Pick<Node, 'domAttributes'>;
  return {
    ...node,
    style: { ...(node.style && plainStyle(node.style)), ...placeAtRest(node) },
    ariaLabel: spokenName(node),
    domAttributes: { inert: domAttributes?.inert === true, 'aria-roledescription': t('canvas.spoken.node') },
  };
}

/**
 * The widget moves each node to its place, and to the browser whatever is moved is a drawing of its own: a quarter of the
 * work of a frame with a thousand of them. One at rest just stands there. Members are moved with their group.
 */
function placeAtRest({ position, parentId, dragging }: CanvasNode): CSSProperties {
  return parentId || dragging ? {} : { transform: 'none', left: position.x, top: position.y };
}

/** "图片: 雾中的码头" */
function spokenName(node: CanvasNode): string {
  const kind = NODE_KINDS[node.type as CanvasNodeType];
  const label = nodeDisplayLabel(node);
  const names = [kind && t(kind.nameKey), label !== node.id && label];
  return [...new Set(names)].filter(Boolean).join(': ');
}

const withHandles = (node: CanvasNode) => ({ ...node, handles: handlesOf(node) }) as Node;

/** In the middle of the sides; nothing for a node that has to be drawn first. */
function handlesOf({ type, measured }: CanvasNode): NodeHandle[] | undefined {
  const { width, height } = measured ?? {};
  if (!width || !height || type === 'storyboard') return undefined;
  if (type === 'nodeGroup') return [];
  const place = { y: (height - HANDLE) / 2, width: HANDLE, height: HANDLE };
  const target = type === 'aiVoiceClone' ? 'audio' : 'target';
  const handles: NodeHandle[] = [
    { ...place, id: 'source', type: 'source', position: Position.Right, x: width - HANDLE / 2 },
    { ...place, id: target, type: 'target', position: Position.Left, x: -HANDLE / 2 },
  ];
  return type === 'aiMultiDialogue' ? handles.slice(0, 1) : handles;
}
