import {
  type Canvas,
  type CanvasNode,
  findOutdated,
  isNodeOf,
  linkSources,
  missingInput,
  nodeHasResult,
  pictureOf,
} from '../../../common/canvas';
import {
  canGenerateQuorvelStudio,
  isDirectorGenerateReady,
  validateMultiDialogue,
} from '../../../common/generation';

/** The kinds that can be made many at once, in the order of the menu. */
export const BATCH_KINDS = [
  'aiImage',
  'aiVideo',
  'ltxDirector',
  'quorvelStudio',
  'aiAudio',
  'aiSfx',
  'aiVoiceClone',
  'aiMultiDialogue',
  'digitalHuman',
  'aiVideoUpscale',
] as const;
export type BatchKind = (typeof BATCH_KINDS)[number];

/** "succeeded" counts whatever came after it: what has a result is made again only when it is out of date. */
export type BatchState = 'succeeded' | 'generating' | 'runnable' | 'notRunnable';

/** Nothing for a node of a kind that is made alone. */
export function batchStateOf(
  node: CanvasNode,
  hasStudioModel: boolean,
  outdated?: ReadonlySet<string>,
): BatchState | undefined {
  if (!isNodeOf(node, ...BATCH_KINDS)) return undefined;
  if (nodeHasResult(node.type, node.data) && !outdated?.has(node.id)) return 'succeeded';
  if (node.data.status === 'generating') return 'generating';
  return hasInputs(node, hasStudioModel) ? 'runnable' : 'notRunnable';
}

function hasInputs(node: CanvasNode, hasStudioModel: boolean): boolean {
  if (isNodeOf(node, 'ltxDirector')) return isDirectorGenerateReady(node.data);
  if (isNodeOf(node, 'quorvelStudio')) return canGenerateQuorvelStudio(node.data, hasStudioModel);
  if (isNodeOf(node, 'aiMultiDialogue')) return validateMultiDialogue(node.data).ok;
  if (isNodeOf(node, 'aiVideoUpscale') && node.data.durationError?.trim()) return false;
  const kind = node.type as Exclude<BatchKind, 'ltxDirector' | 'quorvelStudio' | 'aiMultiDialogue'>;
  return missingInput(kind, node.data as never) === undefined;
}

/** The pictures and films whose own pictures are still to be made: ordered now, they would be made without them. */
export function findWaitingPictures({ nodes, edges }: Canvas): ReadonlySet<string> {
  const sources = linkSources(nodes, edges);
  const outdated = findOutdated({ nodes, edges });
  const isComing = (node: CanvasNode) =>
    node.type === 'aiImage' && ['runnable', 'generating'].includes(batchStateOf(node, false, outdated) ?? '');
  const takes = (node: CanvasNode, picture: CanvasNode) =>
    node.type === 'aiImage' ||
    (isNodeOf(node, 'aiVideo') && node.data.sourceImageUrls.includes(pictureOf(picture) ?? ''));
  const waiting = nodes.filter((node) =>
    sources.get(node.id)?.some((source) => takes(node, source.node) && isComing(source.node)),
  );
  return new Set(waiting.map(({ id }) => id));
}
