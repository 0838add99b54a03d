import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AskOf } from '../../bridge';
import { messageOf } from '../../common/errors';
import { isPlainObject } from '../../common/json';
import {
  buildSeriesCharacter,
  buildSeriesLocation,
  normalizeCharacter,
  type SeriesCharacter,
  type SeriesLocation,
} from '../../common/series';
import { withKeyedLock } from '../../platform/files';
import {
  castFile,
  ensureNarratorCharacter,
  getProjectDir,
  readSeriesCharacter,
  writeSeriesCharacter,
  writeSeriesLocation,
} from '../projects';
import { requireSeriesProject } from './requireSeriesProject';

type CastKind = 'characters' | 'locations';

const byName = (one: { name?: string }, other: { name?: string }) =>
  chinese.compare(one.name ?? '', other.name ?? '');
const chinese = new Intl.Collator('zh-CN');

/** The narrator first, then by name. */
export async function listSeriesCharacters(projectId: string): Promise<SeriesCharacter[]> {
  const project = await requireSeriesProject(projectId);
  if (project.projectType === 'short-drama') await ensureNarratorCharacter(projectId);
  const characters = onlyReadable(await readCharacters(projectId));
  return characters.sort(
    (one, other) => Number(other.isSystem ?? false) - Number(one.isSystem ?? false) || byName(one, other),
  );
}

export async function listSeriesLocations(projectId: string): Promise<SeriesLocation[]> {
  await requireSeriesProject(projectId);
  return onlyReadable(await readLocations(projectId)).sort(byName);
}

/** A broken file hides itself, not the others. */
function onlyReadable<Member>(cast: PromiseSettledResult<Member>[]): Member[] {
  return cast.flatMap((member) => {
    if (member.status === 'fulfilled') return [member.value];
    console.warn(`[Series] left out of the list: ${member.reason.message}`);
    return [];
  });
}

/** What each file in characters/ holds, or why it cannot be read, in the folder's order. */
export function readCharacters(projectId: string): Promise<PromiseSettledResult<SeriesCharacter>[]> {
  return readCast(projectId, 'characters', (record) => normalizeCharacter({ id: 'unknown', ...record }));
}

/** The same for locations/. */
export function readLocations(projectId: string): Promise<PromiseSettledResult<SeriesLocation>[]> {
  return readCast(projectId, 'locations', (record) => {
    if (typeof record.id === 'string' && Array.isArray(record.timeVariants)) {
      return record as unknown as SeriesLocation;
    }
    throw new Error('a location needs an id and a list of timeVariants');
  });
}

async function readCast<Member>(
  projectId: string,
  kind: CastKind,
  toMember: (record: Record<string, unknown>) => Member,
): Promise<PromiseSettledResult<Member>[]> {
  const folder = join(getProjectDir(projectId), kind);
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const files = entries.filter((entry) => entry.isFile() && entry.name.endsWith('.json'));
  return Promise.allSettled(
    files.map(async ({ name }) => {
      try {
        const record: unknown = JSON.parse(await readFile(join(folder, name), 'utf8'));
        if (!isPlainObject(record)) throw new Error('no record');
        return toMember(record);
      } catch (error) {
        throw new Error(`${kind}/${name}: ${messageOf(error)}`);
      }
    }),
  );
}

/**
 * Lays a changed record over the stored character, or adds a new one when there is no record.
 * Its anchor picture and its reference voice are not the window's to change: they come from tasks and imports,
 * which may have ended since the window read the record.
 */
export async function saveSeriesCharacter(request: AskOf<'series:saveCharacter'>): Promise<SeriesCharacter> {
  const { projectId, id, name, role, record } = request;
  await requireSeriesProject(projectId);
  if (!record) {
    return addToCast(projectId, 'characters', id, async (freeId) => {
      const character = buildSeriesCharacter({ id: freeId, name, role }, new Date().toISOString());
      await writeSeriesCharacter(projectId, character);
      return normalizeCharacter(character);
    });
  }
  if (record.id && record.id !== id) throw new Error('systemCharacterLocked');
  return withKeyedLock(castFile(projectId, 'characters', id), async () => {
    const stored = await readSeriesCharacter(projectId, id).catch(() => undefined);
    const changed = normalizeCharacter({
      ...stored,
      ...record,
      id,
      name: name?.trim() || record.name,
      role: role ?? record.role ?? stored?.role,
      // The profile's texts can be emptied: an absent one is gone.
      age: record.age,
      identity: record.identity,
      gender: record.gender,
      anchorStatus: stored ? stored.anchorStatus : record.anchorStatus,
      anchorImageUrl: stored ? stored.anchorImageUrl : record.anchorImageUrl,
      referenceAudioUrl: stored?.referenceAudioUrl,
      referenceAudioSource: stored?.referenceAudioSource,
      sourceVoiceId: stored?.sourceVoiceId,
      voiceStatus: stored?.voiceStatus,
      updatedAt: new Date().toISOString(),
    });
    await writeSeriesCharacter(projectId, changed);
    return changed;
  });
}

/** Writes the given record as it is, or adds a new location when there is none. */
export async function saveSeriesLocation(request: AskOf<'series:saveLocation'>): Promise<SeriesLocation> {
  const { projectId, id, name, record } = request;
  await requireSeriesProject(projectId);
  const now = new Date().toISOString();
  if (!record) {
    return addToCast(projectId, 'locations', id, async (freeId) => {
      const location = buildSeriesLocation({ id: freeId, name }, now);
      await writeSeriesLocation(projectId, location);
      return location;
    });
  }
  return withKeyedLock(castFile(projectId, 'locations', record.id), async () => {
    const location = { ...record, updatedAt: now };
    await writeSeriesLocation(projectId, location);
    return location;
  });
}

/** Two names can give one id: the newcomer gets the next free one, "char-lin-2". */
function addToCast<Member>(
  projectId: string,
  kind: CastKind,
  wantedId: string,
  add: (freeId: string) => Promise<Member>,
): Promise<Member> {
  return withKeyedLock(`new-cast:${projectId}`, () => {
    let id = wantedId;
    for (let count = 2; existsSync(castFile(projectId, kind, id)); count++) id = `${wantedId}-${count}`;
    return add(id);
  });
}
