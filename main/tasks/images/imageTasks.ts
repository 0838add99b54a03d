/*
 * Connects picture making to the task queue. The handler turns stored task arguments into a call
 * of `generateProjectImage`, and two hooks run when a task ends, for its reference pictures and
 * its anchor.
 */
import { textOf } from '../../../common/json';
import type { BackgroundTask } from '../../../common/tasks';
import { type RunTaskHandler, taskQueueService } from '../queue';
import {
  cleanupEphemeralReferenceImages,
  ephemeralReferencesOf,
  readReferenceImageUrls,
} from './ephemeralReferences';
import { generateProjectImage } from './generateProjectImage';
import { settleAnchorOnTaskEnd, showNewAnchor } from './seriesAnchors';

export const generateImageHandler: RunTaskHandler = {
  type: 'generate-image',
  async run(args, _destDir, { signal, remember, remembered }) {
    const result = await generateProjectImage({
      prompt: textOf(args.prompt) ?? '',
      projectId: textOf(args.projectId) ?? '',
      episodeId: textOf(args.episodeId),
      model: textOf(args.model),
      size: textOf(args.size) ?? '',
      quality: textOf(args.quality),
      nodeId: textOf(args.nodeId),
      targetRelativeDir: textOf(args.targetRelativeDir),
      targetFileName: textOf(args.targetFileName),
      referenceImageUrls: readReferenceImageUrls(args),
      madeAt: remembered.madeAt,
      // Stored with the task, so that a run after a restart gets the value back through
      // `remembered.madeAt` above.
      onMade: (madeAt) => remember({ madeAt }),
      signal,
    });
    // A task cancelled while its picture was being made stops here, before the new anchor is
    // shown.
    signal.throwIfAborted();
    await showNewAnchor(args, result.assetUrl);
    return { result, paths: [result.assetUrl] };
  },
};

let removeHooks: (() => void)[] = [];

/** Lets the queue make pictures, and clean up after them however their tasks end. */
export function registerImageTasks(): void {
  taskQueueService.registerHandler(generateImageHandler);
  // Hooks of an earlier registration go first, or each ended task would be handled twice.
  for (const remove of removeHooks) remove();
  removeHooks = [deleteReferencesOnTaskEnd, settleAnchorOnTaskEnd].map((hook) =>
    taskQueueService.registerTaskCompleteHook(hook),
  );
}

async function deleteReferencesOnTaskEnd(task: BackgroundTask): Promise<void> {
  // The status is not looked at: completed, failed and cancelled tasks all give up their temporary
  // pictures.
  if (task.type === 'generate-image') await cleanupEphemeralReferenceImages(ephemeralReferencesOf(task.args));
}
