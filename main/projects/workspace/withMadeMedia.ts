import { dirname, relative } from 'node:path';
import { isPlainObject, isSame, textOf, tryParseJson } from '../../../common/json';
import { completeLocation, formerNamesOf, type SeriesLocation } from '../../../common/series';
import { readRegularText } from '../../../platform/files';
import { getProjectDir } from '../record/projectPaths';

type Card = Record<string, unknown>;

/** By the field that tells their state, the fields of a card in which the studio keeps what it has made. */
const MADE: Record<string, readonly string[]> = {
  anchorStatus: ['anchorStatus', 'anchorImageUrl'],
  voiceStatus: ['voiceStatus', 'referenceAudioUrl', 'referenceAudioSource', 'sourceVoiceId'],
};

/**
 * The text with which an agent replaces a file. Of a character or a place it may be what he read before a picture or a
 * voice was there: what he does not name as ready stays as it is in the file, or it would be paid for once more.
 */
export function withMadeMedia(projectId: string, file: string, text: string): Promise<string> {
  return changeCard(projectId, file, text, (stored, written, kind) =>
    keepNames(stored, kind === 'characters' ? keepMade(stored, written) : keepMadeLights(stored, written)),
  );
}

/** The same for a few changed words: a new name leaves the old one for whoever reads older texts. */
export function withFormerNames(projectId: string, file: string, text: string): Promise<string> {
  return changeCard(projectId, file, text, keepNames);
}

/** Any other file gets the text as it is. */
async function changeCard(
  projectId: string,
  file: string,
  text: string,
  change: (stored: Card, written: Card, kind: 'characters' | 'locations') => Card,
): Promise<string> {
  const kind = relative(getProjectDir(projectId), dirname(file));
  if (kind !== 'characters' && kind !== 'locations') return text;
  const stored = tryParseJson(await readRegularText(file).catch(() => ''));
  const written = tryParseJson(text);
  if (!isPlainObject(stored) || !isPlainObject(written)) return text;
  const kept = change(stored, written, kind);
  return isSame(kept, written) ? text : `${JSON.stringify(kept, null, 2)}\n`;
}

function keepNames(stored: Card, written: Card): Card {
  const formerNames = textOf(written.name) && formerNamesOf(written, stored);
  return formerNames ? { ...written, formerNames } : written;
}

function keepMade(stored: Card, written: Card): Card {
  const kept = Object.entries(MADE).flatMap(([state, fields]) =>
    written[state] === 'ready' ? [] : fields.filter((field) => stored[field] !== undefined),
  );
  return { ...written, ...Object.fromEntries(kept.map((field) => [field, stored[field]])) };
}

/** A place has a picture for each time of day. */
function keepMadeLights(stored: Card, written: Card): Card {
  if (!Array.isArray(written.timeVariants)) return written;
  const lightsOf = (place: Card) => completeLocation(place as unknown as SeriesLocation).timeVariants;
  const before = new Map(lightsOf(stored).map((variant) => [variant.id, variant]));
  const timeVariants = lightsOf(written).map((variant) =>
    keepMade({ ...before.get(variant.id) }, { ...variant }),
  );
  return { ...written, timeVariants };
}
