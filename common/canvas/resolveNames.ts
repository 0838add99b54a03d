import { type AssetType, toProjectAssetUrl } from '../assets';
import { isPlainObject, textOf } from '../json';
import { groupBy } from '../lists';
import { baseNameOf } from '../paths';
import type { CanvasEnvelope } from './CanvasDocument';
import { collectCanvasNodes } from './canvasGraph';
import { nodeDisplayLabel } from './nodes/readNodes';

/**
 * A canvas as an agent has written it, who talks with the user and names things as he hears of them: nodes by what is
 * written on them, pictures by their files. Both get their ids and addresses.
 */
export function resolveNames(canvas: CanvasEnvelope, projectId: string): CanvasEnvelope {
  return {
    ...canvas,
    nodes: canvas.nodes.map((node) => withAddresses(node, projectId)),
    edges: linkByName(canvas),
  };
}

const isPath = (url: unknown): url is string =>
  typeof url === 'string' && !/^\s*$|^(?:data:|\w+:\/\/)/.test(url);

function withAddresses(node: unknown, projectId: string): unknown {
  if (!isPlainObject(node) || !isPlainObject(node.data)) return node;
  const { sourceImageUrls, sourceImageUrl, sourceAudioPath, audioSource } = node.data;
  const locate = (path: unknown, type: AssetType) =>
    isPath(path) ? toProjectAssetUrl(projectId, { path, name: baseNameOf(path), type }) : path;
  const isNewClone = node.type === 'aiVoiceClone' && audioSource === undefined;
  const changes = {
    ...(Array.isArray(sourceImageUrls) &&
      sourceImageUrls.some(isPath) && {
        sourceImageUrls: sourceImageUrls.map((url) => locate(url, 'image')),
      }),
    ...(isPath(sourceImageUrl) && { sourceImageUrl: locate(sourceImageUrl, 'image') }),
    ...(isPath(sourceAudioPath) && { sourceAudioPath: locate(sourceAudioPath, 'audio') }),
    // Else the voice would wait for a link, and lose the recording.
    ...((isPath(sourceAudioPath) || (isNewClone && textOf(sourceAudioPath))) && { audioSource: 'manual' }),
  };
  return Object.keys(changes).length > 0 ? { ...node, data: { ...node.data, ...changes } } : node;
}

/** Of several nodes with the same name the newest is meant, but none is linked to itself. */
function linkByName({ nodes, edges }: CanvasEnvelope): unknown[] {
  const known = collectCanvasNodes(nodes);
  const ids = new Set(known.map(({ id }) => id));
  // Names of files that come from macOS write "é" as two signs, and models as one.
  const named = groupBy(known, ({ id, data = {} }) => nodeDisplayLabel({ id, data }).normalize());
  const find = (end: unknown, other: unknown) => {
    if (typeof end !== 'string' || ids.has(end)) return end;
    return named.get(end.normalize())?.findLast(({ id }) => id !== other)?.id ?? end;
  };
  return edges.map((edge) => {
    if (!isPlainObject(edge) || (ids.has(edge.source as string) && ids.has(edge.target as string)))
      return edge;
    const target = find(edge.target, edge.source);
    return { ...edge, source: find(edge.source, target), target };
  });
}
