/*
 * Gathers the media functions of the neighbouring modules as fields of one object; they work
 * without `this` and can be passed on alone, while `isAvailable` needs its instance.
 */
import { messageOf } from '../../common/errors';
import { concatVideos } from './concatVideos';
import { convertToWav, extractAudio, extractWavSegment, mergeAudioVideo } from './convertSound';
import { extractFrame, resizeVideo, trimVideoAccurate } from './editVideo';
import { ensureAvailable } from './ffmpegPrograms';
import { getDuration, getLastPictureTime, getVideoInfo, getVideoRotation } from './probeMedia';

/** All that the program does with media files. It holds nothing, so whoever needs it makes one. */
export class FfmpegService {
  /**
   * The name inside is the imported function, not this field. Its answer with the two paths is
   * dropped; a failure still rejects with the reason.
   */
  readonly ensureAvailable = async (): Promise<void> => void (await ensureAvailable());
  readonly extractAudio = extractAudio;
  readonly convertToWav = convertToWav;
  readonly extractWavSegment = extractWavSegment;
  readonly mergeAudioVideo = mergeAudioVideo;
  readonly resizeVideo = resizeVideo;
  readonly getDuration = getDuration;
  readonly getVideoInfo = getVideoInfo;
  readonly getVideoRotation = getVideoRotation;
  readonly getLastPictureTime = getLastPictureTime;
  readonly extractFrame = extractFrame;
  readonly trimVideoAccurate = trimVideoAccurate;
  readonly concatVideos = concatVideos;

  /** Never fails. */
  async isAvailable(): Promise<{ available: boolean; error?: string }> {
    // A rejection becomes a value here, so callers must look at `available`. A failed search isn't
    // remembered: asking again after FFmpeg was installed can give true.
    return this.ensureAvailable().then(
      () => ({ available: true }),
      (error) => ({ available: false, error: messageOf(error) }),
    );
  }
}
