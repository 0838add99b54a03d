import { dirname, relative } from 'node:path';
import { isPlainObject, isSame, tryParseJson } from '../../../common/json';
import { completeLocation, type SeriesLocation } from '../../../common/series';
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
export async function withMadeMedia(projectId: string, file: string, text: string): Promise<string> {
  const kind = relative(getProjectDir(projectId), dirname(file));
  if (kind !== 'characters' && kind !== 'locations') return text;
  const stored = tryParseJson(await readRegularText(file).catch(() => ''));
  const written = tryParseJson(text);
  if (!isPlainObject(stored) || !isPlainObject(written)) return text;
  const kept = kind === 'characters' ? keepMade(stored, written) : keepMadeLights(stored, written);
  return isSame(kept, written) ? text : `${JSON.stringify(kept, null, 2)}\n`;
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
