import type { MediaToMeasure } from '../../../common/canvas';
import { t } from '../../language';
import { mediaPageUrl } from '../../widgets';
import { useProjectStore } from '../projects/useProjectStore';

/** After that nothing comes any more. */
const PATIENCE_MS = 30_000;

/** The length of a sound or film in seconds. Throws the reason when it cannot be read. */
export async function measureMedia({ url, kind }: MediaToMeasure): Promise<number> {
  if (kind === 'audio') return probeAudioUrlDuration(url);
  // What lies on the web loads as it does on the page, or not at all.
  if (/^https?:/i.test(url.trim())) {
    return probeAudioUrlDuration(url).catch(() => {
      throw new Error(t('canvas.aiVideoUpscale.durationReadError'));
    });
  }
  const projectId = useProjectStore.getState().activeProject?.id;
  const answer = await appBridge.video.probeDuration({ videoUrl: url, projectId });
  if (answer.success && answer.durationSec) return answer.durationSec;
  throw new Error((!answer.success && answer.error) || t('canvas.aiVideoUpscale.durationReadError'));
}

export async function probeAudioUrlDuration(url: string, isPublished = false): Promise<number> {
  if (!url.trim()) throw new Error('No audio URL');
  const audio = new Audio();
  let patience: ReturnType<typeof setTimeout> | undefined;
  try {
    const seconds = await new Promise<number>((resolve, reject) => {
      const fail = () => reject(new Error('Failed to load audio metadata'));
      audio.onloadedmetadata = () => resolve(audio.duration);
      audio.onerror = fail;
      patience = setTimeout(fail, PATIENCE_MS);
      audio.preload = 'metadata';
      audio.src = mediaPageUrl(url.trim(), isPublished);
    });
    if (!Number.isFinite(seconds) || seconds <= 0) throw new Error('Invalid audio duration');
    return seconds;
  } finally {
    clearTimeout(patience);
    audio.onerror = null;
    audio.removeAttribute('src');
    audio.load();
  }
}
