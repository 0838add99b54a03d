import { readOpenCanvas } from '../../../common/canvas';
import type { FilmStep } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { readTextIfThere } from '../../../platform/files';
import { outlineCanvas } from '../../canvas';
import { describePictures } from '../../chat';
import { describeNewFrame, listMissingMedia } from '../../compositions';
import { fileOf } from '../../projects';

const FITS =
  'The film page names all of these media already. Media that are made anew keep their file names, so nothing has to be cut for them. Change the page only for a wish of the user that it does not fulfil yet; when there is none, say so in one sentence, without loading or reading anything.';

const OUTDATED =
  'Media marked "outdated" are older than their words. Use them as they are: new ones will come under the same names.';

const TO_DO: Record<FilmStep, string> = {
  none: '',
  behind:
    'There is a cut already, from an earlier state of this canvas. Bring its page up to date, and keep everything else as it is: the user may have changed it.',
  cut: FITS,
  film: FITS,
};

/** Of a page that is too long to come along. */
const READ_PAGE = 'Read the film page first.';

/** For an editor that has ended its turn and changed nothing. */
export const STILL_BEHIND =
  'Your turn is over, but the film page is as it was, and the canvas is not: shots, lines or media of it have changed since the last cut. Compare them now and bring the page up to date. Only when it shows all of them already, say so.';

/**
 * For an editor: what there is to cut, and how much of it is new. Most changes of a film need no new cut; `page` goes along
 * for those that do.
 */
export async function describeCut(place: Place, step: FilmStep, page = READ_PAGE): Promise<string> {
  const text = await readTextIfThere(fileOf(place, 'canvas.json').absolutePath);
  if (!text) return '';
  const outline = outlineCanvas(readOpenCanvas(text));
  const canvas = `The canvas shot by shot, with all media. Read canvas.json only for what is not said here:\n\n${outline}`;
  const newFrame = await describeNewFrame(place);
  return [
    canvas,
    outline.includes(': outdated, ') && OUTDATED,
    await describePictures(place.projectId),
    newFrame ?? TO_DO[step],
    await tellMissing(place),
    (newFrame || step === 'behind') && page,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The film can't be rendered without them. */
async function tellMissing(place: Place): Promise<string | undefined> {
  const missing = await listMissingMedia(place);
  if (missing.length === 0) return undefined;
  return `The page names files that do not exist: ${missing.join(', ')}. Put media of the canvas in their place, or take them out.`;
}
