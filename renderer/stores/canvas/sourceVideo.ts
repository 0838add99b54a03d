import type { VideoInfo } from '../../../common/analysis';
import type { QuorvelSourceSegment } from '../../../common/canvas';
import {
  planSceneSnappedSegments,
  QUORVEL_MAX_SEGMENT_SECONDS,
  SOURCE_SCENE_SENSITIVITY,
} from '../../../common/generation';
import { mediaPageUrl } from '../../widgets';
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
  const [durationSec, preview] = await Promise.all([
    measureMedia({ url: assetUrl, kind: 'video' }),
    appBridge.keyframe.getVideoPreview({ videoPath: assetUrl }).catch(() => undefined),
  ]);
  return {
    durationSec,
    playbackUrl: mediaPageUrl(assetUrl),
    ...(preview?.success && { videoInfo: preview.videoInfo }),
    fileName,
  };
}

/** The pieces in which a film of the project can be sent, ending at its cuts where there are any. */
export function splitSourceAtSceneCuts(assetUrl: string, seconds: number): Promise<QuorvelSourceSegment[]> {
  return splitFileAtSceneCuts(assetUrl, seconds, QUORVEL_MAX_SEGMENT_SECONDS);
}

/** The same for any film of this computer. `onNoCuts` hears that its scenes could not be told apart. */
export async function splitFileAtSceneCuts(
  videoPath: string,
  seconds: number,
  maxSegmentSec: number,
  onNoCuts?: () => void,
): Promise<QuorvelSourceSegment[]> {
  const scenes = await appBridge.keyframe
    .detectScenes({ videoPath, sensitivity: SOURCE_SCENE_SENSITIVITY })
    .catch(() => undefined);
  if (!scenes?.success) onNoCuts?.();
  const found = scenes?.success ? scenes.segments : [];
  return planSceneSnappedSegments({
    totalDuration: seconds,
    maxSegmentSec,
    sceneBoundaries: found.map(({ start }) => start).filter((start) => start > 0),
  });
}
