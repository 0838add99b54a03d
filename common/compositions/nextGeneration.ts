import type { FilmState } from './FilmState';

type Media = FilmState['media'];

/** How many media "Start generating" would make. */
export function mediaToMake(media: Media | undefined): number {
  return media ? media.missing + media.outdated : 0;
}

/** How many are there as the canvas wants them. */
export function mediaMade({ total, generating, missing, outdated, left }: Media): number {
  return total - generating - missing - outdated - left.length;
}

/** Whether something is there that could be cut. */
export const hasMedia = (media: Media) => mediaMade(media) + media.outdated > 0;

interface Film extends Partial<Pick<FilmState, 'media' | 'needsNoMedia'>> {
  step?: string;
}

/**
 * What the press is called that has made what a canvas lacks, as a text under "chat.canvasReady"; nothing when all of it
 * is made and cut, or when no press could make it.
 */
export function nextGeneration({ media, step, needsNoMedia }: Film) {
  if (!media) return undefined;
  if (mediaToMake(media) > 0) {
    if (media.missing === 0) return 'generateOutdated';
    return hasMedia(media) ? 'generateMissing' : 'startGenerate';
  }
  // The editor may have failed, or the user has made the media one by one.
  const canCut = step === 'none' && media.generating === 0 && (needsNoMedia || hasMedia(media));
  return canCut ? 'startCut' : undefined;
}
