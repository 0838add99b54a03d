/*
 * Keeps the characters and locations of a project as one JSON file each, and changes them. Reads
 * and writes both look up the file by id first, so a record under another file name is updated
 * where it lies and not doubled. The change functions hold a lock for the id while they read,
 * merge and write the whole record; the plain write functions take none. The setters for anchors
 * are thin calls to these, each with the few fields it replaces.
 */
import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { parseJson } from '../../../common/json';
import {
  type AnchorStatus,
  completeLocation,
  type LocationTimeVariant,
  NARRATOR_CHARACTER_ID,
  normalizeCharacter,
  type SeriesCharacter,
  type SeriesLocation,
} from '../../../common/series';
import { readRegularText, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { assertSafePathSegment, getProjectDir, resolveInWorkspace } from '../record/projectPaths';
import { readJsonRecord } from '../record/readJsonRecord';
import { buildNarrator } from './firstNames';

/**
 * The values are also the names of the folders in the project.
 */
export type CastKind = 'characters' | 'locations';

/**
 * Builds the path without a look at the disk: "characters" and "char-lin" give
 * characters/char-lin.json. The id becomes a file name, so it must pass as a single path segment.
 * The path also serves as the key of the locks below.
 */
export function castFile(projectId: string, kind: CastKind, id: string): string {
  return resolveInWorkspace(getProjectDir(projectId), kind, `${assertSafePathSegment(id, 'id')}.json`);
}

/**
 * The file with the record of this id. Agents also name a file otherwise than the record in it, and the id is what
 * scripts, canvases and windows know. Where nobody has the id yet, its own file.
 */
export async function findCastFile(projectId: string, kind: CastKind, id: string): Promise<string> {
  const file = castFile(projectId, kind, id);
  // A file named after the id wins, whatever id its record holds; the others are read only when it
  // is missing.
  if (existsSync(file)) return file;
  // A folder that cannot be read counts as empty, so the first member of a kind gets its own file.
  for (const entry of await readdir(dirname(file), { withFileTypes: true }).catch(() => [])) {
    const other = join(dirname(file), entry.name);
    // A link may lead out of the project.
    if (!entry.isFile() || !entry.name.endsWith('.json')) continue;
    // Where several records hold the id, the first in the folder's order is taken.
    if ((await readJsonRecord(other))?.id === id) return other;
  }
  return file;
}

async function readCastRecord(projectId: string, kind: CastKind, id: string) {
  const text = await readRegularText(await findCastFile(projectId, kind, id)).catch((error) => {
    // The windows have words for it.
    if (error.code === 'ENOENT') error.message = 'castMemberNotFound';
    // The same error goes on, so its code survives the new message; other failures keep their own
    // words.
    throw error;
  });
  return parseJson(text);
}

export async function readSeriesCharacter(projectId: string, id: string): Promise<SeriesCharacter> {
  // The id comes last, so the one asked for replaces whatever the file says.
  return normalizeCharacter({ ...(await readCastRecord(projectId, 'characters', id)), id });
}

export async function writeSeriesCharacter(projectId: string, character: SeriesCharacter): Promise<void> {
  const file = await findCastFile(projectId, 'characters', character.id);
  await writeJsonAtomic(file, normalizeCharacter(character));
}

/** With all that is needed to have its pictures made. */
export async function readSeriesLocation(projectId: string, id: string): Promise<SeriesLocation> {
  return completeLocation(await readCastRecord(projectId, 'locations', id));
}

export async function writeSeriesLocation(projectId: string, location: SeriesLocation): Promise<void> {
  await writeJsonAtomic(await findCastFile(projectId, 'locations', location.id), location);
}

/** Writes the narrator of a short drama when it has none yet. */
export async function ensureNarratorCharacter(projectId: string, topic?: string): Promise<void> {
  try {
    await stat(castFile(projectId, 'characters', NARRATOR_CHARACTER_ID));
  } catch (error) {
    // Only a missing file means that there is no narrator. Any other failure, such as denied
    // access, must not lead to a write over an existing one.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    await writeSeriesCharacter(projectId, buildNarrator(topic, new Date().toISOString()));
  }
}

/** Reads, changes and writes one character; changes of the same one wait for each other. */
export function changeSeriesCharacter(
  projectId: string,
  id: string,
  change: (character: SeriesCharacter) => Partial<SeriesCharacter>,
): Promise<SeriesCharacter> {
  // The key is made from the id, not from the file found, so that it is the same wherever the
  // record lies. The read belongs inside: two changes that both began from the old record would
  // lose one of them.
  return withKeyedLock(castFile(projectId, 'characters', id), async () => {
    const character = await readSeriesCharacter(projectId, id);
    // Later spreads win: the change replaces old fields, and updatedAt is set last, so a change
    // cannot set it.
    const changed = { ...character, ...change(character), updatedAt: new Date().toISOString() };
    await writeSeriesCharacter(projectId, changed);
    // Normalized as in the write, so the caller gets the record in the form that was stored.
    return normalizeCharacter(changed);
  });
}

function changeLocationVariant(
  projectId: string,
  locationId: string,
  variantId: string,
  change: Partial<LocationTimeVariant>,
): Promise<SeriesLocation> {
  return withKeyedLock(castFile(projectId, 'locations', locationId), async () => {
    const location = await readSeriesLocation(projectId, locationId);
    // Only the variant with this id is merged with the change; the others are kept as they are. If
    // none has it, the variants stay the same and the record is still written with a new
    // updatedAt.
    const changed: SeriesLocation = {
      ...location,
      timeVariants: location.timeVariants.map((variant) =>
        variant.id === variantId ? { ...variant, ...change } : variant,
      ),
      updatedAt: new Date().toISOString(),
    };
    await writeSeriesLocation(projectId, changed);
    return changed;
  });
}

export function setCharacterAnchorStatus(
  projectId: string,
  characterId: string,
  anchorStatus: AnchorStatus,
  anchorPrompt?: string,
): Promise<SeriesCharacter> {
  // Without a prompt the key is left out, and the stored prompt stays. A key set to undefined
  // would replace it in the merge and vanish from the JSON.
  return changeSeriesCharacter(projectId, characterId, () => ({
    anchorStatus,
    ...(anchorPrompt !== undefined && { anchorPrompt }),
  }));
}

export function setCharacterAnchorImage(
  projectId: string,
  characterId: string,
  anchorImageUrl: string,
): Promise<SeriesCharacter> {
  // Picture and status go into one write, so no reader finds "ready" with the address of the
  // picture before.
  return changeSeriesCharacter(projectId, characterId, () => ({ anchorImageUrl, anchorStatus: 'ready' }));
}

export function setLocationVariantAnchorStatus(
  projectId: string,
  locationId: string,
  variantId: string,
  anchorStatus: AnchorStatus,
): Promise<SeriesLocation> {
  return changeLocationVariant(projectId, locationId, variantId, { anchorStatus });
}

export function setLocationVariantAnchorImage(
  projectId: string,
  locationId: string,
  variantId: string,
  anchorImageUrl: string,
): Promise<SeriesLocation> {
  // Both fields change in one write here too, for this variant alone.
  return changeLocationVariant(projectId, locationId, variantId, { anchorImageUrl, anchorStatus: 'ready' });
}
