/*
 * Turns requests for pictures, and for prompts read from pictures, into tasks of the queue, and
 * cancels the latter. A picture order first gathers its references: the node's old look, the
 * chosen pictures, then others that are not already among them. They are persisted while the
 * task's arguments are made, and cleaned up again if queueing fails.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { belongsTo } from '../../../common/project';
import { UNFINISHED } from '../../../common/tasks';
import { locateOwnMedium } from '../../projects';
import { answer, registerIpcHandler } from '../../requests';
import { type EnqueueOptions, enqueueForNode, taskQueueService } from '../../tasks';
import { placeArgs } from '../placeArgs';
import {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  REFERENCES_NEW_EACH_TIME,
  toReferenceArgs,
} from './ephemeralReferences';
import { findOldLook, keepLook } from './keepLook';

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
  const { referenceImageDataUrls = [], referenceImageDataUrl = '', otherReferenceUrls = [] } = ask;
  const several = referenceImageDataUrls.filter(Boolean);
  // The list wins over the single picture; an empty string in either counts as no picture.
  const chosen = several.length > 0 ? several : [referenceImageDataUrl].filter(Boolean);
  let stored: string[] = [];
  try {
    const makeArgs = async () => {
      // A failed look-up only costs the old look; the order itself goes on.
      const oldLook = await findOldLook(ask, ask.prompt).catch(() => undefined);
      // The old look must come first, because the text that `keepLook` adds to the prompt speaks
      // of the first reference image.
      const pictures = [
        ...(oldLook ? [oldLook] : []),
        ...chosen,
        ...(await findOthers(otherReferenceUrls, chosen, ask.projectId)),
      ];
      const references = await persistReferenceImagesForTask(ask.projectId, pictures);
      // Kept outside `makeArgs` so that the `catch` below can reach it; it stays empty until the
      // references are persisted.
      stored = references.ephemeralReferenceImageUrls;
      // The last spread must follow the plain `prompt` to replace it; without an old look it adds
      // nothing.
      return {
        prompt: ask.prompt,
        promptWithoutPictures: ask.promptWithoutPictures,
        model: ask.model ?? '',
        size: ask.size ?? '',
        quality: ask.quality ?? '',
        ...placeArgs('generate-image', ask),
        ...toReferenceArgs(references),
        ...(oldLook && { prompt: keepLook(ask.prompt) }),
      };
    };
    const node = { ...ask, newEachTime: REFERENCES_NEW_EACH_TIME };
    return await enqueueForNode('generate-image', node, makeArgs, options);
  } catch (error) {
    await cleanupEphemeralReferenceImages(stored);
    throw error;
  }
}

/**
 * Those whose files are there, in this project, and not among the chosen: agents write the address of a picture in more
 * than one way.
 */
async function findOthers(
  urls: readonly string[],
  chosen: readonly string[],
  projectId: string,
): Promise<string[]> {
  const locate = (url: string) => locateOwnMedium(url, projectId).catch(() => undefined);
  // Addresses are compared by the file they lead to, not by their text. Chosen pictures with
  // another scheme are not looked up.
  const known = new Set(await Promise.all(chosen.filter((url) => url.startsWith('asset:')).map(locate)));
  const files = await Promise.all(urls.map(locate));
  // The first address of each file stays. If three addresses lead to A, A and nothing, only the
  // first is returned: the second finds its file at index 0, not 1, and the third has none.
  return urls.filter((_, at) => files[at] && !known.has(files[at]) && files.indexOf(files[at]) === at);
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
  projectId,
  episodeId,
}: AskOf<'image:abortReversePrompt'>): Promise<AnswerOf<'image:abortReversePrompt'>> {
  // A request without a project takes the first unfinished task of the node, whichever project it
  // belongs to.
  const task = taskQueueService
    .getQueue({ type: 'generate-reverse-prompt', nodeId, status: UNFINISHED })
    .find(({ args }) => !projectId || belongsTo({ projectId, episodeId }, args));
  if (!task) return ipcFail('No active reverse prompt for this node');
  return (await taskQueueService.cancel(task.id)) ? ipcOk({ nodeId }) : ipcFail('Cancel failed');
}
