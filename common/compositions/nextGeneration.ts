import type { FilmState } from './FilmState';

/** How many media "Start generating" would make. */
export function mediaToMake(media: FilmState['media'] | undefined): number {
  return media ? Math.max(0, media.missing + media.outdated - media.unanswered) : 0;
}

/**
 * What the press is called that has made what a canvas lacks, as a text under "chat.canvasReady"; nothing when all of it
 * is made and cut.
 */
export function nextGeneration({ media, step }: { media?: FilmState['media']; step?: string }) {
  if (!media || media.total === 0) return undefined;
  if (mediaToMake(media) > 0) {
    if (media.missing === 0) return 'generateOutdated';
    return media.total > media.missing + media.generating ? 'generateMissing' : 'startGenerate';
  }
  // The editor may have failed, or the user has made the media one by one.
  return step === 'none' && media.generating === 0 ? 'startCut' : undefined;
}
