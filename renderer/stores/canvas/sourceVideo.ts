import type { VideoInfo } from '../../../common/analysis';
import { assetUrlToLocalPath, toPageUrl } from '../../../common/assets';
import type { QuorvelSourceSegment } from '../../../common/canvas';
import {
  planSceneSnappedSegments,
  QUORVEL_MAX_SEGMENT_SECONDS,
  SOURCE_SCENE_SENSITIVITY,
} from '../../../common/generation';
import { dataOf } from '../dataOf';
import { measureMedia } from './measureMedia';

/** A film of the project that a studio node works on. */
export interface SourceVideo {
  durationSec: number;
  playbackUrl: string;
  /** Missing when the film cannot be looked into. */
  videoInfo?: VideoInfo;
  fileName: string;
}

export async function probeSourceVideo(assetUrl: string, fileName: string): Promise<SourceVideo> {
  const [durationSec, videoPath] = await Promise.all([
    measureMedia({ url: assetUrl, kind: 'video' }),
    localPathOf(assetUrl),
  ]);
  const preview = await appBridge.keyframe.getVideoPreview({ videoPath }).catch(() => undefined);
  return {
    durationSec,
    playbackUrl: toPageUrl(assetUrl),
    ...(preview?.success && { videoInfo: preview.videoInfo }),
    fileName,
  };
}

/** The pieces in which a film can be sent, ending at its cuts where there are any. */
export async function splitSourceAtSceneCuts(
  assetUrl: string,
  seconds: number,
): Promise<QuorvelSourceSegment[]> {
  return planSceneSnappedSegments({
    totalDuration: seconds,
    maxSegmentSec: QUORVEL_MAX_SEGMENT_SECONDS,
    sceneBoundaries: await findCuts(await localPathOf(assetUrl)),
  });
}

async function findCuts(videoPath: string): Promise<number[]> {
  const scenes = await appBridge.keyframe
    .detectScenes({ videoPath, sensitivity: SOURCE_SCENE_SENSITIVITY })
    .catch(() => undefined);
  return scenes?.success ? scenes.segments.map(({ start }) => start).filter((start) => start > 0) : [];
}

async function localPathOf(assetUrl: string): Promise<string> {
  const { appDir } = dataOf(await appBridge.file.getAssetServerUrl(), 'ASSET_SERVER_UNAVAILABLE');
  const path = assetUrlToLocalPath(assetUrl, appDir);
  if (!path) throw new Error('INVALID_ASSET_URL');
  return path;
}
