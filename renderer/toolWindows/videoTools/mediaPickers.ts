/*
 * Sets up the shared file picker for films, pictures and sounds. Each hook gives it a dialog, the
 * accepted extensions, a text for a missing preview and a way to read facts from the chosen file.
 */
import type { VideoInfo } from '../../../common/analysis';
import { t } from '../../language';
import { probeAudioUrlDuration } from '../../stores';
import { usePickedFile } from './usePickedFile';

export function usePickedFilm() {
  return usePickedFile<VideoInfo>({
    choose: appBridge.dialog.openVideo,
    extensions: ['mp4', 'mov', 'mkv', 'webm', 'avi'],
    unavailable: t('tools.video.noPreview'),
    async read(videoPath) {
      const answer = await appBridge.keyframe.getVideoPreview({ videoPath });
      if (answer.success && answer.videoInfo) return answer.videoInfo;
      const reason = answer.success ? '' : answer.error;
      // An empty reason is filtered out, so no separator is left hanging after the general text.
      throw new Error([t('tools.video.unreadableVideo'), reason].filter(Boolean).join(' · '));
    },
  });
}

export function usePickedPicture() {
  return usePickedFile<true>({
    choose: appBridge.dialog.openImage,
    extensions: ['png', 'jpg', 'jpeg', 'webp', 'bmp'],
    unavailable: t('tools.video.noPreview'),
    // A picture has no facts to read, so true merely stands for having been read.
    read: async () => true,
  });
}

/** With its length in seconds. */
export function usePickedSound() {
  return usePickedFile<number>({
    choose: appBridge.dialog.openAudio,
    extensions: ['mp3', 'wav', 'm4a', 'aac', 'flac'],
    unavailable: t('tools.lipSync.unreadableAudio'),
    // Whatever the probe rejects with is replaced by one translated sentence.
    read: (_, url) =>
      probeAudioUrlDuration(url).catch(() => Promise.reject(new Error(t('tools.lipSync.unreadableAudio')))),
  });
}
