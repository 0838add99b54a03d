import { type CanvasNode, isNodeOf, nodeHasResult } from '../../../common/canvas';
import { canGenerateQuorvelStudio } from '../../../common/generation';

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

/** "succeeded" counts whatever came after it: what has a result is not made again. */
export type BatchState = 'succeeded' | 'generating' | 'runnable' | 'notRunnable';

/** Nothing for a node of a kind that is made alone. */
export function batchStateOf(node: CanvasNode, hasStudioModel: boolean): BatchState | undefined {
  if (!isNodeOf(node, ...BATCH_KINDS)) return undefined;
  if (nodeHasResult(node.type, node.data)) return 'succeeded';
  if (node.data.status === 'generating') return 'generating';
  return hasInputs(node, hasStudioModel) ? 'runnable' : 'notRunnable';
}

const isFilled = (text: unknown) => typeof text === 'string' && text.trim() !== '';

function hasInputs(node: CanvasNode, hasStudioModel: boolean): boolean {
  if (isNodeOf(node, 'aiImage', 'aiAudio', 'aiSfx')) return isFilled(node.data.prompt);
  if (isNodeOf(node, 'aiVideo')) return isFilled(node.data.prompt) && node.data.sourceImageUrls.length > 0;
  if (isNodeOf(node, 'ltxDirector')) {
    const { global_prompt, segments } = node.data.timelineData;
    return isFilled(global_prompt) || segments.length > 0;
  }
  if (isNodeOf(node, 'quorvelStudio')) return canGenerateQuorvelStudio(node.data, hasStudioModel);
  if (isNodeOf(node, 'aiVoiceClone'))
    return isFilled(node.data.prompt) && isFilled(node.data.sourceAudioPath);
  if (isNodeOf(node, 'aiMultiDialogue')) return isFilled(node.data.scriptText) && node.data.cast.length > 0;
  if (isNodeOf(node, 'digitalHuman')) {
    return isFilled(node.data.sourceImageUrl) && isFilled(node.data.sourceAudioPath);
  }
  if (isNodeOf(node, 'aiVideoUpscale'))
    return isFilled(node.data.sourceVideoUrl) && !isFilled(node.data.durationError);
  return false;
}
