import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type AskOf, IPC_CHANNELS, type IpcFlat, ipcFail } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import type { Requester } from '../../../platform/desktop';
import { FfmpegService } from '../../media';
import { resolveAssetUrlToPath } from '../../projects';
import { explainFailure, registerIpcHandlerWithSender } from '../../requests';
import { exportBesideOthers } from '../exportBesideOthers';
import { WindowRuns } from '../WindowRuns';
import { detectScenes } from './detectScenes';
import { extractThumbnailsToDisk } from './extractThumbnails';

const { extractFrame, getLastPictureTime, getVideoInfo, getVideoRotation } = new FfmpegService();

/** Sharp on a card, also where two pixels are one. */
const CARD_WIDTH = 480;

/** Pictures that windows show: nobody tells when the last of them is done with it, so they go with the program. */
const shown = new Set<string>();
process.on('exit', () => {
  for (const path of shown) rmSync(path, { recursive: true, force: true });
});

/** A folder that other users of this machine cannot read. */
function newScratch(name: string): string {
  const path = mkdtempSync(join(tmpdir(), name));
  shown.add(path);
  return path;
}

const analyses = new WindowRuns();

/** `toUrl` gives the address under which windows load a local file. */
export function registerKeyframeHandlers({ toUrl }: { toUrl(path: string): string }): void {
  const channels = IPC_CHANNELS.keyframe;
  registerIpcHandlerWithSender(
    channels.detectScenes,
    flat(({ videoPath, sensitivity }, requester) =>
      analyses.run(requester, videoPath, (signal) => detectScenes(videoPath, sensitivity, signal)),
    ),
  );
  registerIpcHandlerWithSender(
    channels.extractThumbnails,
    flat(async ({ videoPath, segments, maxPerSegment }, requester) => {
      const folder = newScratch('tl-thumbs-');
      const thumbnails = await analyses.run(requester, videoPath, (signal) =>
        extractThumbnailsToDisk(videoPath, segments, folder, { mostPerScene: maxPerSegment, signal }),
      );
      return {
        thumbnails: thumbnails.map((thumbnail) => ({
          ...thumbnail,
          thumbnailUrl: toUrl(thumbnail.filePath),
        })),
      };
    }),
  );
  registerIpcHandlerWithSender(
    channels.getVideoPreview,
    flat(async ({ videoPath, time }) => {
      const [videoInfo, draw] = await Promise.all([getVideoInfo(videoPath), openFilm(videoPath)]);
      const preview = join(newScratch('tl-preview-'), 'frame.jpg');
      return {
        videoInfo,
        previewUrl: toUrl(await draw(time ?? 0, preview, time === undefined ? undefined : CARD_WIDTH)),
      };
    }),
  );
  registerIpcHandlerWithSender(
    channels.cancel,
    flat(async ({ videoPath }, requester) => {
      analyses.cancel(requester, videoPath, 'Analysis cancelled');
      return {};
    }),
  );
  registerIpcHandlerWithSender(channels.exportFrames, flat(exportFrames));
}

/** This family answers its fields beside `success`. The work gets the path of the film, whichever way it was named. */
function flat<Payload extends { videoPath: string }, Answer extends object>(
  work: (payload: Payload, requester: Requester) => Promise<Answer>,
) {
  return async (payload: Payload, requester: Requester): Promise<IpcFlat<Answer>> => {
    try {
      const videoPath = await resolveAssetUrlToPath(payload.videoPath);
      return { success: true, ...(await work({ ...payload, videoPath }, requester)) };
    } catch (error) {
      return ipcFail(explainFailure(error, 'Unknown error'));
    }
  };
}

/** Draws pictures of a film, upright. */
async function openFilm(videoPath: string) {
  const [rotation, last] = await Promise.all([getVideoRotation(videoPath), getLastPictureTime(videoPath)]);
  // A scene ends where the film does, and there is no picture any more.
  return (time: number, path: string, maxWidth?: number) =>
    extractFrame(videoPath, Math.min(time, last ?? time), path, rotation, maxWidth);
}

/** A frame that fails does not keep the others from being written. */
async function exportFrames(
  { videoPath, frames, outputDir }: AskOf<'keyframe:exportFrames'>,
  requester: Requester,
) {
  const drawFrame = await openFilm(videoPath);
  const savedFiles: string[] = [];
  const failures: string[] = [];
  for (const { segmentIndex, time } of frames) {
    const number = segmentIndex + 1;
    const name = `keyframe_${String(number).padStart(2, '0')}_${time.toFixed(1)}s.png`;
    const place = { requester, source: videoPath, target: join(outputDir, name) };
    try {
      savedFiles.push(await exportBesideOthers(place, (path) => drawFrame(time, path)));
    } catch (error) {
      failures.push(`Segment ${number}: ${explainFailure(error, messageOf(error))}`);
    }
  }
  const error = failures.join('\n');
  if (error && savedFiles.length === 0) throw new Error(error);
  return { savedFiles, ...(error && { error }) };
}
