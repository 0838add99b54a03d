import { readOpenCanvas } from '../../../common/canvas';
import type { FilmStep } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { readTextIfThere } from '../../../platform/files';
import { outlineCanvas } from '../../canvas';
import { readFilmState } from '../../compositions';
import { fileOf } from '../../projects';

const FITS =
  'The film page names all of these media already. Media that are made anew keep their file names, so nothing has to be cut for them. Change the page only for a wish of the user that it does not fulfil yet; when there is none, say so in one sentence, without loading or reading anything.';

const OUTDATED =
  'Media marked "outdated" are older than their words. Use them as they are: new ones will come under the same names.';

const TO_DO: Record<FilmStep, string> = {
  none: '',
  behind:
    'There is a cut already, from an earlier state of this canvas. Read the film page first, bring it up to date, and keep everything else as it is: the user may have changed it.',
  cut: FITS,
  film: FITS,
};

/** For an editor: what there is to cut, and how much of it is new. Most changes of a film need no new cut. */
export async function describeCut(place: Place): Promise<string> {
  const text = await readTextIfThere(fileOf(place, 'canvas.json').absolutePath);
  if (!text) return '';
  const { step } = await readFilmState(place);
  const outline = outlineCanvas(readOpenCanvas(text));
  const canvas = `The canvas shot by shot, with all media. Read canvas.json only for what is not said here:\n\n${outline}`;
  return [canvas, outline.includes(': outdated, ') && OUTDATED, TO_DO[step]].filter(Boolean).join('\n\n');
}
