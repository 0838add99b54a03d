import { createHash } from 'node:crypto';
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { UNFINISHED } from '../../../common/tasks';
import { answer, registerIpcHandler } from '../../requests';
import { type EnqueueOptions, enqueueForNode, taskQueueService } from '../../tasks';
import { placeArgs } from '../placeArgs';
import {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  toReferenceArgs,
} from './ephemeralReferences';

export function registerImageHandlers(): void {
  const { image } = IPC_CHANNELS;
  registerIpcHandler(image.generate, answer('Failed to generate the image', enqueueCanvasImageTask));
  registerIpcHandler(image.reversePrompt, answer('Failed to read the image', enqueueCanvasReversePromptTask));
  registerIpcHandler(image.abortReversePrompt, answer('Cancel failed', cancelReversePromptForNode));
}

export async function enqueueCanvasImageTask(
  ask: AskOf<'image:generate'>,
  options?: EnqueueOptions,
): Promise<AnswerOf<'image:generate'>> {
  const { referenceImageDataUrls = [], referenceImageDataUrl = '' } = ask;
  const several = referenceImageDataUrls.filter(Boolean);
  const pictures = several.length > 0 ? several : [referenceImageDataUrl].filter(Boolean);
  let stored: string[] = [];
  try {
    const makeArgs = async () => {
      const references = await persistReferenceImagesForTask(ask.projectId, pictures);
      stored = references.ephemeralReferenceImageUrls;
      return {
        prompt: ask.prompt,
        model: ask.model ?? '',
        size: ask.size ?? '',
        quality: ask.quality ?? '',
        ...placeArgs('generate-image', ask),
        ...toReferenceArgs(references),
        ...(pictures.length > 0 && { referencesHash: hashOf(pictures) }),
      };
    };
    const node = { ...ask, newEachTime: ['referenceImageDataUrls', 'ephemeralReferenceImageUrls'] };
    return await enqueueForNode('generate-image', node, makeArgs, options);
  } catch (error) {
    await cleanupEphemeralReferenceImages(stored);
    throw error;
  }
}

/** Tells the same pictures by what they are, wherever they were stored for a task. */
function hashOf(pictures: readonly string[]): string {
  return createHash('sha256').update(pictures.join('\n')).digest('hex');
}

function enqueueCanvasReversePromptTask(
  ask: AskOf<'image:reversePrompt'>,
): Promise<AnswerOf<'image:reversePrompt'>> {
  return enqueueForNode('generate-reverse-prompt', ask, () => ({
    imageUrl: ask.imageUrl,
    model: ask.model ?? '',
    ...placeArgs('generate-reverse-prompt', ask),
  }));
}

async function cancelReversePromptForNode({
  nodeId,
}: AskOf<'image:abortReversePrompt'>): Promise<AnswerOf<'image:abortReversePrompt'>> {
  const task = taskQueueService
    .getQueue({ type: 'generate-reverse-prompt', status: UNFINISHED })
    .find(({ args }) => args.nodeId === nodeId);
  if (!task) return ipcFail('No active reverse prompt for this node');
  return (await taskQueueService.cancel(task.id)) ? ipcOk({ nodeId }) : ipcFail('Cancel failed');
}
