import { type CanvasEnvelope, frameOf, isVideoType } from './CanvasDocument';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  indexById,
  nodesOfShots,
  shotNeedsFirstFrame,
  targetsOfShots,
} from './canvasGraph';

/** A shot that starts from a picture and is not yet, or wrongly, led to its video. */
export interface BrokenShotChain {
  storyboardId: string;
  shotId: string;
  /** "missing" is work to be finished, "direct" an edge that must go. */
  kind: 'missing' | 'direct';
  /** In words for the agent. */
  message: string;
  /** The link that is missing. */
  link?: { source: string; sourceHandle?: string; target: string };
}

/**
 * Videos have the project's frame, and a shot that starts from a picture goes shot → aiImage → aiVideo.
 * Gives the first violation, in words for the agent.
 */
export function checkShotVideoChain(
  document: CanvasEnvelope,
  projectType?: string,
  aspectRatio?: string,
): string | undefined {
  const nodes = collectCanvasNodes(document.nodes);
  return findWrongFrame(nodes, projectType, aspectRatio) ?? findBrokenShotChains(document)[0]?.message;
}

function findWrongFrame(nodes: GraphNode[], projectType?: string, aspectRatio?: string): string | undefined {
  const frame = frameOf(projectType, aspectRatio);
  for (const { id, type, data = {} } of nodes.filter((node) => isVideoType(node.type))) {
    const [width, height] = [Number(data.width ?? 0), Number(data.height ?? 0)];
    if (width !== frame.width || height !== frame.height) {
      return `${type} 节点 ${data.label || id} 使用了 ${width}×${height}；项目画幅 ${frame.ratio} 要求 ${frame.width}×${frame.height}。`;
    }
  }
  return undefined;
}

export function findBrokenShotChains(document: CanvasEnvelope): BrokenShotChain[] {
  const nodes = collectCanvasNodes(document.nodes);
  const edges = collectCanvasEdges(document.edges);
  const byId = indexById(nodes);
  const targetsOfShot = targetsOfShots(edges);
  const nodesOfShot = nodesOfShots(edges);
  return nodes.flatMap((storyboard) =>
    collectStoryboardShots(storyboard)
      .filter(shotNeedsFirstFrame)
      .flatMap(({ id: shotId }) => {
        const place = [storyboard.id, shotId] as const;
        const fault = findChainFault(targetsOfShot(...place), nodesOfShot(...place), byId);
        if (!fault) return [];
        const message = `Shot ${shotId} 有首帧/参考图需求，${fault.message}`;
        const { kind, from } = fault;
        const row = { source: storyboard.id, sourceHandle: `shot-${shotId}`, target: '<aiImage id>' };
        const link = from ? { source: from, target: '<aiVideo id>' } : row;
        return [{ storyboardId: storyboard.id, shotId, kind, message, ...(kind === 'missing' && { link }) }];
      }),
  );
}

function findChainFault(
  /** What the row itself leads to. */
  first: readonly string[],
  all: ReadonlySet<string>,
  byId: Map<string, GraphNode>,
): (Pick<BrokenShotChain, 'kind' | 'message'> & { from?: string }) | undefined {
  const ofType = (ids: Iterable<string>, type: string) =>
    [...ids].filter((id) => byId.get(id)?.type === type);
  if (ofType(first, 'aiVideo').length > 0) {
    const message = '禁止 storyboard 直连 aiVideo；请补全 storyboard shot → aiImage → aiVideo。';
    return { kind: 'direct', message };
  }
  // The user's own film needs no picture to start from.
  if (ofType(first, 'video').length > 0) return undefined;
  const images = ofType(first, 'aiImage');
  if (images.length === 0) return { kind: 'missing', message: '缺少 storyboard shot → aiImage 连线。' };
  // The first frame may have been drawn again, after the one that the row leads to.
  if (ofType(all, 'aiVideo').length > 0) return undefined;
  return { kind: 'missing', message: '缺少 aiImage → aiVideo 连线。', from: images[0] };
}
