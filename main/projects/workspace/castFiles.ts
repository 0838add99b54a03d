import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { parseJson } from '../../../common/json';
import {
  type AnchorStatus,
  buildNarratorCharacter,
  type LocationTimeVariant,
  NARRATOR_CHARACTER_ID,
  normalizeCharacter,
  type SeriesCharacter,
  type SeriesLocation,
} from '../../../common/series';
import { withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { assertSafePathSegment, getProjectDir } from '../record/projectPaths';

export function castFile(projectId: string, kind: 'characters' | 'locations', id: string): string {
  return join(getProjectDir(projectId), kind, `${assertSafePathSegment(id, 'id')}.json`);
}

export async function readSeriesCharacter(projectId: string, id: string): Promise<SeriesCharacter> {
  const stored = parseJson(await readFile(castFile(projectId, 'characters', id), 'utf8'));
  return normalizeCharacter({ ...stored, id });
}

export async function writeSeriesCharacter(projectId: string, character: SeriesCharacter): Promise<void> {
  await writeJsonAtomic(castFile(projectId, 'characters', character.id), normalizeCharacter(character));
}

export async function readSeriesLocation(projectId: string, id: string): Promise<SeriesLocation> {
  return parseJson(await readFile(castFile(projectId, 'locations', id), 'utf8'));
}

export async function writeSeriesLocation(projectId: string, location: SeriesLocation): Promise<void> {
  await writeJsonAtomic(castFile(projectId, 'locations', location.id), location);
}

/** Writes the narrator of a short drama when it has none yet. */
export async function ensureNarratorCharacter(projectId: string): Promise<void> {
  try {
    await stat(castFile(projectId, 'characters', NARRATOR_CHARACTER_ID));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    await writeSeriesCharacter(projectId, buildNarratorCharacter(new Date().toISOString()));
  }
}

/** Reads, changes and writes one character; changes of the same one wait for each other. */
export function changeSeriesCharacter(
  projectId: string,
  id: string,
  change: (character: SeriesCharacter) => Partial<SeriesCharacter>,
): Promise<SeriesCharacter> {
  return withKeyedLock(castFile(projectId, 'characters', id), async () => {
    const character = await readSeriesCharacter(projectId, id);
    const changed = { ...character, ...change(character), updatedAt: new Date().toISOString() };
    await writeSeriesCharacter(projectId, changed);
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
  return changeLocationVariant(projectId, locationId, variantId, { anchorImageUrl, anchorStatus: 'ready' });
}
