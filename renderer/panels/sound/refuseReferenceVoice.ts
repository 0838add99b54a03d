import { isValidReferenceAudioDuration } from '../../../common/series';
import { t } from '../../language';
import { probeAudioUrlDuration } from '../../stores';

/** Why no voice can be taken from a recording; nothing when one can. Those of the voice library are published. */
export async function refuseReferenceVoice(url: string, isPublished = false): Promise<string | undefined> {
  try {
    const seconds = await probeAudioUrlDuration(url, isPublished);
    return isValidReferenceAudioDuration(seconds)
      ? undefined
      : t('canvas.aiVoiceClone.invalidReferenceDuration');
  } catch {
    return t('canvas.aiVoiceClone.audioProbeFailed');
  }
}
