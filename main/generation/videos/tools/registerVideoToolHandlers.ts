/*
 * Connects the windows of the lip sync, motion and video edit tools to the task queue. A lip sync
 * order and a single film each upload their media and put one `generate-video` task in the queue;
 * a batch order is validated and handed to `submitSegmentBatch`. The motion and edit tools share
 * the same two order functions and differ in the `VideoTool` passed in. Since uploads get new
 * addresses each time, an order is recognised by its source paths and file versions, and the
 * address fields are named to the queue as changing.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail, ipcOk } from '../../../../bridge';
import type { SegmentBatchAnswer, SegmentPlan } from '../../../../bridge/requests/videos';
import { LIP_SYNC_FRAME, LIP_SYNC_PROJECT_ID, LIP_SYNC_TASK_LABEL } from '../../../../common/generation';
import { OssService } from '../../../account';
import { FfmpegService } from '../../../media';
import { locateOrderedMedium, resolveAssetUrlToPath } from '../../../projects';
import { answer, registerIpcHandler } from '../../../requests';
import { type EnqueueOptions, enqueueForNode } from '../../../tasks';
import { submitSegmentBatch } from '../batches/submitSegmentBatch';
import { versionsOfFiles } from '../versionsOfFiles';
import { aiVideoEditTool, motionReplicateTool, type VideoTool } from './videoTools';

export function registerVideoToolHandlers(): void {
  const { lipSync, motionReplicate, aiVideoEdit } = IPC_CHANNELS;
  const uploadImage = (file: string) => new OssService().uploadImage(file);
  const uploadAudio = (file: string) => new OssService().uploadFile(file);
  registerIpcHandler(lipSync.uploadImage, ({ filePath }) => uploadMedium(filePath, uploadImage));
  registerIpcHandler(lipSync.uploadAudio, ({ filePath }) => uploadMedium(filePath, uploadAudio));
  registerIpcHandler(lipSync.generate, answer('Failed to generate the video', enqueueLipSyncTask));

  registerIpcHandler(motionReplicate.generate, orderOne(motionReplicateTool));
  registerIpcHandler(motionReplicate.generateBatch, orderBatch(motionReplicateTool));
  registerIpcHandler(aiVideoEdit.generate, orderOne(aiVideoEditTool));
  registerIpcHandler(aiVideoEdit.generateBatch, orderBatch(aiVideoEditTool));
}

/**
 * Logs the failure and throws it again, so the window's call rejects instead of receiving a failed
 * answer.
 */
async function uploadMedium(address: string, upload: (file: string) => Promise<string>) {
  try {
    return ipcOk({ url: await upload(await resolveAssetUrlToPath(address)) });
  } catch (error) {
    console.error('[lip-sync]', error);
    throw error;
  }
}

/** Has a portrait speak. The model takes both media in the prompt. */
export function enqueueLipSyncTask(
  ask: AskOf<'lipSync:generate'>,
  options?: EnqueueOptions,
): Promise<AnswerOf<'lipSync:generate'>> {
  const { projectId = LIP_SYNC_PROJECT_ID, nodeId, episodeId } = ask;
  // Handed over as a function, so nothing is located or uploaded until `enqueueForNode` calls it.
  const makeArgs = async () => {
    const storage = new OssService();
    // Both addresses are located before either file is uploaded. A sound that the order may not
    // use therefore stops it with the picture still unsent.
    const [picture, sound] = await Promise.all(
      [ask.imagePath, ask.audioPath].map((address) => locateOrderedMedium(address, ask)),
    );
    const [image, audio] = await Promise.all([storage.uploadImage(picture!), storage.uploadFile(sound!)]);
    // The prompt carries the uploaded addresses, while the local paths and versions say which
    // files were meant. Width and height fall back separately, so an order with just a width of
    // 720 keeps the default height.
    return {
      prompt: JSON.stringify({ image, audio }),
      sourceImagePath: picture,
      sourceAudioPath: sound,
      sourceVersions: await versionsOfFiles([picture!, sound!]),
      model: ask.model,
      duration: ask.duration ?? 30,
      width: ask.width ?? LIP_SYNC_FRAME.width,
      height: ask.height ?? LIP_SYNC_FRAME.height,
      projectId,
      nodeId,
      episodeId,
      label: ask.label ?? LIP_SYNC_TASK_LABEL,
      orderedFrom: ask.orderedFrom,
      source: 'tool',
    };
  };
  // The prompt holds addresses of fresh uploads and would make two equal orders look different if
  // it were compared.
  const node = { projectId, nodeId, episodeId, newEachTime: ['prompt'] };
  return enqueueForNode('generate-video', node, makeArgs, options);
}

/** Uploaded anew with each order; where they come from tells which are meant. */
const UPLOADS = ['videoUrl', 'imageUrls'];

type ToolRequest = { videoPath: string; imagePath: string };

/** Orders a film from a source that the tool takes whole. */
function orderOne<Request extends ToolRequest>(tool: VideoTool<Request>) {
  // Checks run from cheap to costly: the request alone, then the measured length of the local
  // film, then the uploads. A refusal at either check returns its text as a failed answer and
  // uploads nothing.
  return answer(
    'Failed to generate the video',
    async (request: Request): Promise<AnswerOf<'motionReplicate:generate'>> => {
      const invalid = tool.validate(request);
      if (invalid) return ipcFail(invalid);
      const [video, image] = await Promise.all(
        [request.videoPath, request.imagePath].map(resolveAssetUrlToPath),
      );
      // Measured from the file itself, so the limit does not depend on a length claimed by the
      // request.
      const tooLong = tool.checkSourceDuration((await new FfmpegService().getVideoInfo(video!)).duration);
      if (tooLong) return ipcFail(tooLong);
      const storage = new OssService();
      const [videoUrl, imageUrl] = await Promise.all([
        storage.uploadVideo(video!, `${tool.kind}/videos`),
        storage.uploadFile(image!, `${tool.kind}/images`),
      ]);
      // The versions hold size and modification time, so a new film saved under an old path counts
      // as a different order.
      const args = {
        ...tool.buildTaskArgs(request, videoUrl, imageUrl),
        sourceVideoPath: video,
        sourceImagePath: image,
        sourceVersions: await versionsOfFiles([video!, image!]),
      };
      const { projectId } = args;
      // The project comes from the arguments the tool built, as `ToolRequest` itself requires
      // none.
      return enqueueForNode('generate-video', { projectId, newEachTime: UPLOADS }, () => args);
    },
    `[${tool.kind}]`,
  );
}

/**
 * The length of the whole source is not checked here: a film too long for a single order may still
 * be worked on in pieces.
 */
function orderBatch<Request extends ToolRequest>(tool: VideoTool<Request>) {
  return answer(
    'Failed to generate the videos',
    async (request: Request & SegmentPlan): Promise<SegmentBatchAnswer> => {
      const invalid = tool.validate(request);
      return invalid ? ipcFail(invalid) : submitSegmentBatch(tool, request);
    },
    `[${tool.kind}]`,
  );
}
