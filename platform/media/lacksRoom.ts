/**
 * Whether FFmpeg found no room for its output, by what it wrote. When only the end of a file did not fit, it counts that
 * as a success: the file is there, and cannot be played.
 */
export function lacksRoom(errors: string): boolean {
  return /No space left on device|Disk quota exceeded/i.test(errors);
}
