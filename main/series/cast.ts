import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AskOf } from '../../bridge';
import { messageOf } from '../../common/errors';
import { isPlainObject, isTooDeep, parseJson } from '../../common/json';
import {
  buildSeriesCharacter,
  buildSeriesLocation,
  type Cast,
  formerNamesOf,
  isSeriesWorkspace,
  normalizeCharacter,
  type SeriesCharacter,
  type SeriesLocation,
} from '../../common/series';
import { withKeyedLock } from '../../platform/files';
import {
  type CastKind,
  castFile,
  ensureNarratorCharacter,
  findCastFile,
  getProjectDir,
  readProjectById,
  readSeriesCharacter,
  readSeriesLocation,
  resolveInWorkspace,
  writeSeriesCharacter,
  writeSeriesLocation,
} from '../projects';
import { settleCharacterAnchor, settleLocationAnchors } from './anchors';
import { requireSeriesProject } from './requireSeriesProject';

const byName = (one: { name?: string }, other: { name?: string }) =>
  chinese.compare(one.name ?? '', other.name ?? '');
const chinese = new Intl.Collator('zh-CN', { numeric: true });

/** The narrator first, then by name. */
export async function listSeriesCharacters(projectId: string): Promise<SeriesCharacter[]> {
  const project = await requireSeriesProject(projectId);
  if (project.projectType === 'short-drama') await ensureNarratorCharacter(projectId, project.topic);
  const characters = onlyReadable(await listCharacterRecords(projectId));
  // One whose file bears another name is listed as it is.
  const settled = characters.map((one) => settleCharacterAnchor(projectId, one).catch(() => one));
  return sortCharactersNarratorFirst(await Promise.all(settled));
}

function sortCharactersNarratorFirst(characters: SeriesCharacter[]): SeriesCharacter[] {
  return characters.sort(
    (one, other) => Number(other.isSystem ?? false) - Number(one.isSystem ?? false) || byName(one, other),
  );
}

/** By name, each as it is stored. */
export async function listSeriesLocations(projectId: string): Promise<SeriesLocation[]> {
  await requireSeriesProject(projectId);
  const locations = onlyReadable(await listLocationRecords(projectId));
  const settled = locations.map((one) => settleLocationAnchors(projectId, one).catch(() => one));
  return (await Promise.all(settled)).sort(byName);
}

/** Whom and what the pictures of a series show; nobody in any other project. */
export async function readCast(projectId: string): Promise<Cast> {
  const project = await readProjectById(projectId);
  if (!project || !isSeriesWorkspace(project)) return { characters: [], locations: [] };
  const [characters, locations] = await Promise.all([
    listSeriesCharacters(projectId),
    listSeriesLocations(projectId),
  ]);
  return { characters, locations };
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
export function listCharacterRecords(projectId: string): Promise<PromiseSettledResult<SeriesCharacter>[]> {
  const folder = resolveInWorkspace(getProjectDir(projectId), 'characters');
  return readJsonFilesInDir(folder, (record) => normalizeCharacter({ id: 'unknown', ...record }));
}

/** The same for locations/, whose records may lack fields: nothing completes them. */
export function listLocationRecords(projectId: string): Promise<PromiseSettledResult<SeriesLocation>[]> {
  const folder = resolveInWorkspace(getProjectDir(projectId), 'locations');
  return readJsonFilesInDir(folder, (record) => record as unknown as SeriesLocation);
}

async function readJsonFilesInDir<Member>(
  folder: string,
  toMember: (record: Record<string, unknown>) => Member,
): Promise<PromiseSettledResult<Member>[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  // Not the "._a.json" either that macOS lays beside "a.json" on many a disk.
  const names = entries.flatMap((entry) =>
    entry.isFile() && /^[^.].*\.json$/s.test(entry.name) ? entry.name : [],
  );
  const read = async (name: string) => {
    try {
      const record: unknown = parseJson(await readFile(join(folder, name), 'utf8'));
      if (!isPlainObject(record)) throw new Error('no record');
      if (isTooDeep(record)) throw new Error('nested too deep');
      // Agents keep a copy of a card: it goes by the name of its file, or the two could not be told apart.
      const isCopy = name !== `${record.id}.json` && names.includes(`${record.id}.json`);
      return toMember(isCopy ? { ...record, id: basename(name, '.json') } : record);
    } catch (error) {
      throw new Error(`${basename(folder)}/${name}: ${messageOf(error)}`);
    }
  };
  const members: PromiseSettledResult<Member>[] = [];
  for (let from = 0; from < names.length; from += MOST_OPEN_FILES) {
    members.push(...(await Promise.allSettled(names.slice(from, from + MOST_OPEN_FILES).map(read))));
  }
  return members;
}

/** A system lets a program have about a thousand: those beyond would be missing from the list. */
const MOST_OPEN_FILES = 100;

/**
 * Lays a changed record over the stored character, or adds a new one when there is no record. A key without a value
 * empties its field, an absent key leaves it.
 * The reference voice is not the window's to change. Of the anchor only a finished picture is taken over: any other
 * state is what the window once read, perhaps before the picture was made.
 */
export async function saveSeriesCharacter(
  projectId: string,
  { id, name, role, record }: Omit<AskOf<'series:saveCharacter'>, 'projectId'>,
): Promise<SeriesCharacter> {
  await requireSeriesProject(projectId);
  const now = new Date().toISOString();
  if (!record) {
    return addToCast(projectId, 'characters', id, async (freeId) => {
      const character = buildSeriesCharacter(freeId, name ?? '', role, now);
      await writeSeriesCharacter(projectId, character);
      return character;
    });
  }
  if (record.id && record.id !== id) throw new Error('systemCharacterLocked');
  return withKeyedLock(castFile(projectId, 'characters', id), async () => {
    const stored = await readSeriesCharacter(projectId, id).catch((error) => {
      // What stands in a file that cannot be read now would be lost.
      if (error.code !== 'ENOENT') throw error;
      return undefined;
    });
    const wantedName = name?.trim() || record.name || stored?.name;
    // A few fields of one that was deleted meanwhile make no character.
    if (!wantedName) throw new Error('castMemberNotFound');
    const isUnfinished = record.anchorStatus !== undefined && record.anchorStatus !== 'ready';
    const { anchorStatus, anchorImageUrl } = isUnfinished
      ? { ...record, ...stored }
      : { ...stored, ...record };
    const changed = normalizeCharacter({
      ...stored,
      ...record,
      id,
      name: wantedName,
      formerNames: formerNamesOf({ name: wantedName }, stored),
      role: role ?? record.role ?? stored?.role,
      fixedTraits: record.fixedTraits ?? stored?.fixedTraits,
      forbiddenChanges: record.forbiddenChanges ?? stored?.forbiddenChanges,
      anchorStatus: anchorStatus ?? stored?.anchorStatus,
      anchorImageUrl,
      referenceAudioUrl: stored?.referenceAudioUrl,
      referenceAudioSource: stored?.referenceAudioSource,
      sourceVoiceId: stored?.sourceVoiceId,
      voiceStatus: stored?.voiceStatus,
      updatedAt: now,
    });
    await writeSeriesCharacter(projectId, changed);
    return changed;
  });
}

/** Writes the given record with the time of now and gives it back as it came, or adds a new location when there is none. */
export async function saveSeriesLocation(
  projectId: string,
  { id, name, record }: Omit<AskOf<'series:saveLocation'>, 'projectId'>,
): Promise<SeriesLocation> {
  await requireSeriesProject(projectId);
  const now = new Date().toISOString();
  if (!record) {
    return addToCast(projectId, 'locations', id, async (freeId) => {
      const location = buildSeriesLocation(freeId, name.trim(), undefined, now);
      await writeSeriesLocation(projectId, location);
      return location;
    });
  }
  return withKeyedLock(castFile(projectId, 'locations', record.id), async () => {
    const stored = await readSeriesLocation(projectId, record.id).catch(() => undefined);
    const formerNames = formerNamesOf(record, stored);
    await writeSeriesLocation(projectId, { ...record, ...(formerNames && { formerNames }), updatedAt: now });
    return record;
  });
}

/** Two names can give one id: the newcomer gets the next free one, "char-lin-2". */
function addToCast<Member>(
  projectId: string,
  kind: CastKind,
  wantedId: string,
  add: (freeId: string) => Promise<Member>,
): Promise<Member> {
  return withKeyedLock(`new-cast:${projectId}`, async () => {
    for (let id = wantedId, count = 2; ; id = `${wantedId}-${count++}`) {
      // A record that is just being written takes its id as well.
      const added = await withKeyedLock(castFile(projectId, kind, id), async () =>
        existsSync(await findCastFile(projectId, kind, id)) ? undefined : add(id),
      );
      if (added) return added;
    }
  });
}
