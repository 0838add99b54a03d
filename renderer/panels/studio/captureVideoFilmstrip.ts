/** In pixels. */
const THUMB_HEIGHT = 72;
const THUMB_WIDTH = 48;
const JPEG_QUALITY = 0.72;
/** A seek over less than this many seconds would never be answered. */
const SEEK_SLACK = 0.02;

/** How many stills tell what is in a film: one for each 48 pixels or half second, whichever is more. */
export function filmstripFrameCount(duration: number, width: number): number {
  if (!(duration > 0 && width > 0)) return 8;
  return Math.min(120, Math.max(8, Math.ceil(width / THUMB_WIDTH), Math.ceil(duration / 0.5)));
}

/** Evenly from the start to just before the end, where there still is a picture. */
export function filmstripSampleTimes(duration: number, count: number): number[] {
  if (!(duration > 0 && count > 0)) return [];
  const last = Math.max(0, duration - 0.001);
  return Array.from({ length: count }, (_, at) => (count === 1 ? 0 : (at / (count - 1)) * last));
}

/** Small stills of a film that the page can play, as data addresses, one after the other until nobody wants them. */
export async function* captureVideoFilmstrip(
  url: string,
  duration: number,
  count: number,
  signal: AbortSignal,
): AsyncGenerator<string> {
  const times = filmstripSampleTimes(duration, count);
  if (!url || times.length === 0) return;
  const video = document.createElement('video');
  const heard = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true });
      video.addEventListener('error', () => reject(new Error('VIDEO_LOAD_FAILED')), { once: true });
      signal.addEventListener('abort', () => resolve(), { once: true });
    });
  try {
    video.muted = true;
    // A film that lies outside of all projects comes from the media server.
    video.crossOrigin = 'use-credentials';
    video.playsInline = true;
    video.preload = 'auto';
    const isLoaded = heard('loadeddata');
    video.src = url;
    await isLoaded;
    const surface = document.createElement('canvas');
    const context = surface.getContext('2d');
    if (signal.aborted || !context || !video.videoWidth || !video.videoHeight) return;
    surface.height = THUMB_HEIGHT;
    surface.width = Math.max(1, Math.round((THUMB_HEIGHT * video.videoWidth) / video.videoHeight));
    for (const time of times) {
      if (Math.abs(video.currentTime - time) > SEEK_SLACK) {
        const isThere = heard('seeked');
        video.currentTime = time;
        await isThere;
      }
      if (signal.aborted) return;
      context.drawImage(video, 0, 0, surface.width, surface.height);
      yield surface.toDataURL('image/jpeg', JPEG_QUALITY);
    }
  } finally {
    video.removeAttribute('src');
    video.load();
  }
}
