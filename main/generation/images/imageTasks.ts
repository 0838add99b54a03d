/*
 * Connects the making of pictures to the task queue. The handler turns the loose arguments of a
 * task into a request, and hooks at the task's end delete its stored references and settle the
 * series anchor that it was for. Registering again first removes the hooks of the call before, so
 * none runs twice.
 */
import { textOf } from '../../../common/json';
import { UNFINISHED } from '../../../common/tasks';
import { translateMain } from '../../requests';
import { type RunTaskHandler, type TaskQueueService, taskQueueService } from '../../tasks';
import {
  cleanupEphemeralReferenceImages,
  readReferenceImageDataUrls,
  resolveEphemeralReferenceImageUrlsForCleanup,
} from './ephemeralReferences';
import { generateProjectImage } from './generateProjectImage';
import { settleAnchorOnTaskEnd, showAnchorRetried, showNewAnchor, tasksOfAnchor } from './seriesAnchors';

export const generateImageHandler: RunTaskHandler = {
  type: 'generate-image',
  refuseSecond: (args) =>
    tasksOfAnchor(args, UNFINISHED).length > 0 ? translateMain('series.errors.anchorUnderWay') : undefined,
  // The arguments still name the sent references after the task has ended, but the cleanup hook
  // has deleted the files by then.
  refuseRetry: (args) =>
    resolveEphemeralReferenceImageUrlsForCleanup(args).length > 0
      ? translateMain('mediaTasks.retryEphemeralReferenceLost')
      : undefined,
  async run(args, _destDir, context) {
    const result = await generateProjectImage(
      {
        prompt: textOf(args.prompt) ?? '',
        projectId: textOf(args.projectId) ?? '',
        episodeId: textOf(args.episodeId),
        model: textOf(args.model),
        modelOf: args.modelOf,
        size: textOf(args.size) ?? '',
        quality: textOf(args.quality),
        nodeId: textOf(args.nodeId),
        targetRelativeDir: textOf(args.targetRelativeDir),
        targetFileName: textOf(args.targetFileName),
        referenceImageDataUrls: readReferenceImageDataUrls(args),
        // Who sends it off again wants it as it was.
        promptWithoutPictures: args.retryOf ? undefined : textOf(args.promptWithoutPictures),
      },
      context,
    );
    // A task can be cancelled while the picture is on its way; without this check its result would
    // still be shown as the new anchor.
    context.signal.throwIfAborted();
    await showNewAnchor(args, result.assetUrl);
    return { result: { ...result }, paths: [result.assetUrl] };
  },
};

let removeAnchorHooks = () => {};
let removeCleanupHook = () => {};

/** Lets the queue make pictures, and clean up after them however their tasks end. */
export function registerImageTasks(): void {
  taskQueueService.registerHandler(generateImageHandler);
  registerGenerateImageEphemeralCleanupHook(taskQueueService);
  removeAnchorHooks();
  const hooks = [
    taskQueueService.registerTaskQueuedHook(showAnchorRetried),
    taskQueueService.registerTaskCompleteHook(settleAnchorOnTaskEnd),
  ];
  // Holds the hooks of this call, for the next registration to remove.
  removeAnchorHooks = () => {
    for (const remove of hooks) remove();
  };
}

/** The pictures that were stored for a task go when it ends. */
export function registerGenerateImageEphemeralCleanupHook(queue: TaskQueueService): void {
  removeCleanupHook();
  removeCleanupHook = queue.registerTaskCompleteHook(async ({ type, args }) => {
    // The queue calls this hook for tasks of other types too, whose arguments are not to be read
    // as references.
    if (type !== 'generate-image') return;
    await cleanupEphemeralReferenceImages(resolveEphemeralReferenceImageUrlsForCleanup(args));
  });
}
