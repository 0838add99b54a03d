/** The FFmpeg filter behind each sum of sounds: only what would be cut off at full scale is held down. */
export const LIMITER = 'alimiter=limit=1:level=disabled:attack=1:release=50';
