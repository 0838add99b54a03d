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
    const text = (key: string) => (typeof args[key] === 'string' ? args[key] : undefined);
    const result = await generateProjectImage({
      prompt: text('prompt') ?? '',
      projectId: text('projectId') ?? '',
      episodeId: text('episodeId'),
      model: text('model'),
      size: text('size') ?? '',
      quality: text('quality'),
      nodeId: text('nodeId'),
      targetRelativeDir: text('targetRelativeDir'),
      targetFileName: text('targetFileName'),
      referenceImageUrls: readReferenceImageUrls(args),
      madeAt: remembered.madeAt,
      onMade: (madeAt) => remember({ madeAt }),
    });
    signal.throwIfAborted();
    await showNewAnchor(args, result.assetUrl);
    return { result, paths: [result.assetUrl] };
  },
};

let removeHooks: (() => void)[] = [];

/** Lets the queue make pictures, and clean up after them however their tasks end. */
export function registerImageTasks(): void {
  taskQueueService.registerHandler(generateImageHandler);
  for (const remove of removeHooks) remove();
  removeHooks = [deleteReferencesOnTaskEnd, settleAnchorOnTaskEnd].map((hook) =>
    taskQueueService.registerTaskCompleteHook(hook),
  );
}

async function deleteReferencesOnTaskEnd(task: BackgroundTask): Promise<void> {
  if (task.type === 'generate-image') await cleanupEphemeralReferenceImages(ephemeralReferencesOf(task.args));
}
