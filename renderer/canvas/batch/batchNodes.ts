import { type CanvasNode, isNodeOf, type MediumState, missingInput } from '../../../common/canvas';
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

export type BatchState = 'succeeded' | 'generating' | 'runnable' | 'notRunnable';

/** Nothing for a node of a kind that is made alone, and for one that nobody needs. */
export function batchStateOf(
  node: CanvasNode,
  state: MediumState | undefined,
  hasStudioModel = false,
): BatchState | undefined {
  if (!isNodeOf(node, ...BATCH_KINDS) || !state || state === 'unused') return undefined;
  if (state === 'done') return 'succeeded';
  if (state === 'generating') return state;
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
