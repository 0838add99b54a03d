import { copyFile } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { isPlainObject, textOf, tryParseJson } from '../../common/json';
import { type AppSettings, DEFAULT_RESOLVE_MCP_SETTINGS, mergeChanges } from '../../common/settings';
import {
  expandHome,
  makeFolder,
  readTextIfThere,
  withKeyedLock,
  writeJsonAtomic,
} from '../../platform/files';
import { ensureProjectDirs, getAppDir, getProjectsDir, setProjectsDir } from '../folders';
import { translateMain } from '../requests';
import { tellOfDamagedFile } from '../shell';
import { buildDefaultSettings, defaultModelPath } from './defaultSettings';
import { dropWrongTypes } from './dropWrongTypes';
import { holdsKeys, moveKeysToStore } from './settingsKeys';

type StoredSettings =
  | { state: 'read'; settings: AppSettings }
  | { state: 'missing' }
  | { state: 'not JSON' }
  /** There, but the system does not let us read it: never to be replaced. */
  | { state: 'unreadable'; error: Error };

let projectsAreAtWork = () => false;

/** Jobs find their project through the projects folder: while they work it cannot become another one. */
export function keepProjectsDirWhile(isAtWork: () => boolean): void {
  projectsAreAtWork = isAtWork;
}

let lookBack = async (): Promise<unknown> => undefined;

/** `look` sees the projects folder once more before it becomes another one. It must not ask for the settings. */
export function beforeProjectsDirChanges(look: () => Promise<unknown>): void {
  lookBack = look;
}

/**
 * The settings as the file holds them now; keys show as placeholders. A missing file is written with the
 * defaults, and so is one that is not JSON, after a copy of it was put aside.
 */
export async function getSettings(): Promise<AppSettings> {
  await prepareFolders();
  // In turn with the changes, or the projects folder of an older file could undo the one just chosen.
  const stored = await withKeyedLock(settingsFile(), async () => {
    const found = await readStored();
    if (found.state === 'read') applyProjectsDir(found.settings);
    return found;
  });
  if (stored.state === 'unreadable') {
    console.warn('[settings] settings.json cannot be read, using the defaults:', stored.error.message);
    return buildDefaultSettings();
  }
  const settings = stored.state === 'read' ? stored.settings : await updateSettings((current) => current);
  if (!holdsKeys(settings)) return withDefaultPaths(settings);
  return updateSettings((current) => current).catch((error) => {
    console.warn('[settings] keys cannot be moved out of settings.json:', error.message);
    return withDefaultPaths(settings);
  });
}

/**
 * Writes the record. With `base`, the record that the caller started from, only what differs between the
 * two is applied to the file, so that changes made elsewhere in the meantime stay.
 */
export function saveSettings(settings: AppSettings, base?: Partial<AppSettings>): Promise<AppSettings> {
  return updateSettings((current) => (base ? mergeChanges(current, base, settings) : settings));
}

/**
 * Reads, changes and writes the record as one step. The way for the main process to change a few keys.
 * `change` gets the settings: if it asked for them itself, it would wait for its own end.
 */
export async function updateSettings(
  change: (current: AppSettings) => AppSettings | Promise<AppSettings>,
): Promise<AppSettings> {
  const file = settingsFile();
  return withKeyedLock(file, async () => {
    const stored = await readStored();
    if (stored.state === 'unreadable') throw stored.error;
    if (stored.state === 'not JSON') {
      const kept = `${file}.broken-${Date.now()}`;
      await copyFile(file, kept);
      tellOfDamagedFile('notification.settingsReplaced', kept);
    }

    const before = stored.state === 'read' ? stored.settings : normalizeSettings(buildDefaultSettings());
    const next = normalizeSettings(await change(structuredClone(before)));
    // A folder that cannot hold projects is refused before anything changes.
    if (next.projectDir && next.projectDir !== before.projectDir) {
      // The settings screen shows folders as "~/films", so that is what people type.
      next.projectDir = expandHome(next.projectDir.trim());
      // It would lie wherever the program happens to be started, perhaps in the folder that an update replaces.
      if (!isAbsolute(next.projectDir)) throw new Error(translateMain('settings.projectDirNotWhole'));
      if (next.projectDir !== getProjectsDir() && projectsAreAtWork()) {
        throw new Error(translateMain('settings.projectDirAtWork'));
      }
      await makeFolder(next.projectDir);
      await lookBack().catch((error) => console.warn('[settings] the projects folder is away:', error));
    }
    applyProjectsDir(next);
    await prepareFolders();
    const written = await moveKeysToStore(next, before, (settings) =>
      // For its owner alone: the arguments of a tool server can hold what others must not read.
      writeJsonAtomic(file, settings, { mode: 0o600, durable: true }),
    );
    return withDefaultPaths(written);
  });
}

/** A copy in which every block and list that readers rely on exists, whatever somebody typed into the file. */
export function normalizeSettings(settings: Partial<AppSettings>): AppSettings {
  const sound = dropWrongTypes(structuredClone(settings));
  return {
    ...sound,
    newApi: sound.newApi ?? {},
    localAsr: sound.localAsr ?? {},
    searxng: sound.searxng ?? {},
    mcpServers: sound.mcpServers ?? [],
    proxyRoutes: sound.proxyRoutes ?? [],
    resolveMcp: sound.resolveMcp ?? { ...DEFAULT_RESOLVE_MCP_SETTINGS },
  };
}

/** The form that callers get. An empty model path stays empty in the file, so that it follows the user folder. */
function withDefaultPaths(settings: AppSettings): AppSettings {
  const modelPath = settings.localAsr.modelPath || defaultModelPath();
  return { ...settings, localAsr: { ...settings.localAsr, modelPath } };
}

function applyProjectsDir({ projectDir }: AppSettings): void {
  const folder = textOf(projectDir);
  if (folder) setProjectsDir(expandHome(folder.trim()));
}

/** A projects folder on a missing drive must not block the settings; whoever asks for projects gets the error. */
async function prepareFolders(): Promise<void> {
  await ensureProjectDirs().catch(() => undefined);
}

function settingsFile(): string {
  return join(getAppDir(), 'settings.json');
}

async function readStored(): Promise<StoredSettings> {
  let text: string | undefined;
  try {
    text = await readTextIfThere(settingsFile());
  } catch (error) {
    return { state: 'unreadable', error: error as Error };
  }
  if (text === undefined) return { state: 'missing' };
  // Some editors begin a file with a byte order mark, which is no JSON.
  const settings = tryParseJson(text.replace(/^\uFEFF/, ''));
  if (!isPlainObject(settings)) return { state: 'not JSON' };
  return { state: 'read', settings: normalizeSettings(settings) };
}
