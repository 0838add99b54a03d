/*
 * Looks up all media and other files of a composition side by side and pairs each medium with its
 * file; the other files are only checked. Ordinary failures are gathered so that one error names
 * them all, while a Problem ends the search at once.
 */
import type { Composition, Media } from '../composition/Composition';
import type { MediaFile, UsableFiles } from '../files/UsableFiles';
import { messageOf, Problem } from '../Problem';

/** A sound or video of the film with its file. */
export interface Source extends MediaFile {
  media: Media;
}

/** All files of the film, or one failure that names everything that is missing. */
export async function findSources({ media, files }: Composition, usable: UsableFiles): Promise<Source[]> {
  // Keyed by address, so a file used twice is named once.
  const problems = new Map<string, string>();
  const judge = async <Found>(address: string, look: Promise<Found>): Promise<Found | undefined> => {
    try {
      return await look;
    } catch (error) {
      if (error instanceof Problem) throw error;
      problems.set(address, messageOf(error));
      return undefined;
    }
  };
  const [found] = await Promise.all([
    Promise.all(media.map(({ address }) => judge(address, usable.media(address)))),
    Promise.all(files.map((address) => judge(address, usable.pictureOrScript(address)))),
  ]);
  if (problems.size > 0) {
    const list = [...problems].map(([address, reason]) => `${address} (${reason})`).join(', ');
    throw new Problem(`The page names files that cannot be used: ${list}`);
  }
  // Nothing is dropped here, since a failed lookup has thrown above. The order of `media` is kept:
  // makeSound finds a source's volumes by its index.
  return media.flatMap((each, index) => (found[index] ? { media: each, ...found[index] } : []));
}
