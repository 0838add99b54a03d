import { type CanvasEnvelope, frameOf, isVideoType } from './CanvasDocument';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphEdge,
  type GraphNode,
  indexById,
  shotNeedsFirstFrame,
} from './canvasGraph';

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
  const edges = collectCanvasEdges(document.edges);
  return findWrongFrame(nodes, projectType, aspectRatio) ?? findBrokenChain(nodes, edges);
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

function findBrokenChain(nodes: GraphNode[], edges: GraphEdge[]): string | undefined {
  const byId = indexById(nodes);
  const targetsOf = (from: GraphEdge[], type: string) =>
    from.map(({ target }) => byId.get(target)).filter((node) => node?.type === type) as GraphNode[];

  for (const storyboard of nodes) {
    for (const shot of collectStoryboardShots(storyboard).filter(shotNeedsFirstFrame)) {
      const leaving = edges.filter(
        ({ source, sourceHandle }) => source === storyboard.id && sourceHandle === `shot-${shot.id}`,
      );
      const need = `Shot ${shot.id} 有首帧/参考图需求，`;
      if (targetsOf(leaving, 'aiVideo').length > 0) {
        return `${need}禁止 storyboard 直连 aiVideo；请补全 storyboard shot → aiImage → aiVideo。`;
      }
      const images = targetsOf(leaving, 'aiImage').map(({ id }) => id);
      if (images.length === 0) return `${need}缺少 storyboard shot → aiImage 连线。`;
      const fromImages = edges.filter(({ source }) => images.includes(source));
      if (targetsOf(fromImages, 'aiVideo').length === 0) return `${need}缺少 aiImage → aiVideo 连线。`;
    }
  }
  return undefined;
}
