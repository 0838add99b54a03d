/*
 * Reduces a project's plan documents to the version chosen in project.json, first in the project's
 * own folder and then in each episode's. Every scope is read, settled if an earlier run stopped
 * half way, and replaced as a unit through a manifest in its recovery folder. Only when all scopes
 * are through are the report and then the marker in project.json written, so an unfinished project
 * is tried again. Failures inside the run become a result and a report entry, which the locked
 * entry point turns into an exception.
 */
import { messageOf } from '../../../common/errors';
import { isPlainObject, parseJson } from '../../../common/json';
import { type ProjectRecord, pathInProject, placeNamed } from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import { EPISODE_PLAN_FILES } from '../../../common/storyboard';
import { readRegularText, readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import {
  assertSafeProjectId,
  folderOf,
  getProjectJsonPath,
  resolveProjectJson,
} from '../record/projectPaths';
import { withProjectLock } from '../record/projectRecord';
import { readInWorkspace } from '../record/readInWorkspace';
import { readProjectTypeAndAspectRatio } from '../visualSpec/visualSpecStore';
import {
  assertMigrationIdSegment,
  episodeMigrationScopeKey,
  keepRecoveryFolder,
  migrationRecoveryPath,
  migrationReportPath,
  PROJECT_MIGRATION_SCOPE_KEY,
} from './migrationPlaces';
import {
  DURABLE,
  type PlanMigrationManifest,
  readManifest,
  replaceFiles,
  settlePreparedPlanScope,
} from './replaceFiles';
import {
  canvasHasVersionGroups,
  hasVersionSections,
  selectVersionSection,
  stageCanvasVersion,
  UnreadableCanvas,
} from './selectPlanVersion';

// Plan documents once held several versions side by side, of which project.json named the chosen one. This keeps
// that version alone.

const MIGRATION = 'single-plan-v1';
/**
 * Stands in when project.json has no list, or one with nothing in it but blanks.
 */
const DEFAULT_VERSION = 'VERSION_001';

interface Selection {
  selectedVersion: string;
  /** The list found in project.json, if there was one. */
  originalSelectedScriptVersions?: string[];
}

/**
 * The selection is partial because a run can fail before it has been worked out.
 */
interface ScopeResult extends Partial<Selection> {
  ok: boolean;
  /** Nothing had to change. */
  skipped?: boolean;
  scopeKey: string;
  manifest?: PlanMigrationManifest;
  error?: string;
  needsRepair?: boolean;
}

interface PlanMigrationReport {
  version: typeof MIGRATION;
  projectId: string;
  completedAt: string;
  scopes: ScopeResult[];
}

export class PlanArtifactSingleVersionMigrationError extends Error {
  override name = 'PlanArtifactSingleVersionMigrationError';
  constructor(
    message: string,
    readonly projectId: string,
    /** All that is wrong is a canvas which nobody can read: agents can repair it, and must be let in to do so. */
    readonly needsRepair: boolean,
  ) {
    super(message);
  }
}

/** Keeps one version of a project's plan documents. A project that is marked as done costs one read. */
export function migratePlanArtifactsToSingleVersion(projectId: string): Promise<void> {
  // The key contains the project id, so projects do not wait for each other. The lock is taken
  // here and not in runSinglePlanMigration, which a direct caller would therefore run without it.
  return withKeyedLock(`plan-migration:${projectId}`, async () => {
    const { ok, error, needsRepair = false } = await runSinglePlanMigration(projectId);
    if (ok) return;
    const message = error || 'Plan artifact migration failed';
    throw new PlanArtifactSingleVersionMigrationError(message, projectId, needsRepair);
  });
}

/**
 * Reports failure through `ok: false` instead of throwing, even if the report itself cannot be
 * written.
 */
export async function runSinglePlanMigration(projectId: string): Promise<ScopeResult> {
  // Declared outside the try so that a failure can name the version it was working on. While it is
  // still undefined, spreading it adds nothing.
  let selection: Selection | undefined;
  try {
    assertSafeProjectId(projectId);
    const project = await readRawProject(projectId);
    if (project.planArtifactSchemaVersion === 1)
      return { ok: true, skipped: true, scopeKey: PROJECT_MIGRATION_SCOPE_KEY };
    selection = resolveSelectedScriptVersion(project.selectedScriptVersions);

    // Scopes go one after the other, and a failure ends the run. Those already done keep their new
    // files; the next run finds no versions in them and skips them, then goes on to the rest.
    const scopes = [await migratePlanScope(projectId, undefined, selection)];
    for (const episodeId of episodeIdsOf(project)) {
      scopes.push(await migratePlanScope(projectId, episodeId, selection));
    }
    // The order matters: the marker ends all later work on this project and removes the stored
    // choice. If the report cannot be written, the project stays unmarked and the next run still
    // knows which version was meant.
    await writeReport(projectId, scopes);
    await markProject(projectId);
    return {
      ok: true,
      skipped: scopes.every(({ skipped }) => skipped),
      scopeKey: PROJECT_MIGRATION_SCOPE_KEY,
      ...selection,
    };
  } catch (cause) {
    // The failure is filed under the project's scope even when an episode caused it; the file's
    // path in the message tells them apart.
    const failure = {
      ok: false,
      scopeKey: PROJECT_MIGRATION_SCOPE_KEY,
      ...selection,
      error: messageOf(cause),
      ...(cause instanceof UnreadableCanvas && { needsRepair: true }),
    };
    return reportFailure(projectId, failure);
  }
}

async function readRawProject(projectId: string): Promise<Record<string, unknown>> {
  return parseJson(await readRegularText(resolveProjectJson(projectId))) as Record<string, unknown>;
}

/**
 * Accepts a list that comes down to at most one version: [" VERSION_002 ", ""] gives VERSION_002,
 * and the same name twice counts once. Two different names are an error, because picking one would
 * discard the other's text.
 */
function resolveSelectedScriptVersion(stored: unknown): Selection {
  if (stored === undefined) return { selectedVersion: DEFAULT_VERSION };
  if (!Array.isArray(stored) || stored.some((item) => typeof item !== 'string')) {
    throw new Error('Malformed selectedScriptVersions: expected string array');
  }
  const named = new Set((stored as string[]).map((item) => item.trim()).filter((item) => item !== ''));
  if ([...named].some((item) => !/^VERSION_\d{3}$/.test(item))) {
    throw new Error('Malformed selectedScriptVersions: expected VERSION_### values');
  }
  if (named.size > 1) throw new Error(`Conflicting selectedScriptVersions: ${[...named].join(', ')}`);
  const [selectedVersion = DEFAULT_VERSION] = named;
  // The list is passed on as it was found, untrimmed, so that the manifest records what
  // project.json really held.
  return { selectedVersion, originalSelectedScriptVersions: stored as string[] };
}

/**
 * Only a series has episode scopes. Entries without a non-empty string id are passed over, as they
 * name no folder.
 */
function episodeIdsOf(project: Record<string, unknown>): string[] {
  const { episodes } = project;
  if (!Array.isArray(episodes) || !isSeriesWorkspace(project as unknown as ProjectRecord)) return [];
  return episodes.flatMap((episode) =>
    isPlainObject(episode) && typeof episode.id === 'string' && episode.id ? [episode.id] : [],
  );
}

/**
 * Brings one folder to a single version: settles what an earlier run left, decides whether there
 * is work, computes all new texts and only then has the files replaced.
 */
async function migratePlanScope(
  projectId: string,
  episodeId: string | undefined,
  selection: Selection,
): Promise<ScopeResult> {
  const scopeKey = episodeId ? episodeMigrationScopeKey(episodeId) : PROJECT_MIGRATION_SCOPE_KEY;
  const backupPath = migrationRecoveryPath(projectId, scopeKey, MIGRATION);
  // The id goes into the workspace path on the next line, so it must be a single folder name by
  // then.
  if (episodeId) assertMigrationIdSegment('episodeId', episodeId);
  const workspaceRoot = folderOf(placeNamed({ projectId, episodeId }));
  const shownRoot = pathInProject({ episodeId, path: '' });
  let files = await readPlanFiles(workspaceRoot, shownRoot);

  const manifest = await readManifest(backupPath);
  // A committed manifest alone is not enough: if versions have turned up in the files again, the
  // scope is migrated anew. Otherwise the result names the version from the manifest, which is the
  // one the files were cut down to, whatever project.json says now.
  if (manifest?.phase === 'committed' && !needsMigration(files)) {
    const { selectedVersion, originalSelectedScriptVersions } = manifest;
    return { ok: true, skipped: true, scopeKey, selectedVersion, originalSelectedScriptVersions, manifest };
  }
  if (manifest?.phase === 'prepared') {
    // The paths worked out just now replace those stored in the manifest, so settling works on the
    // project's present folders.
    const interrupted = { ...manifest, workspaceRoot, backupPath };
    if ((await settlePreparedPlanScope(interrupted)) === 'committed') {
      return { ok: true, scopeKey, ...selection, manifest: interrupted };
    }
    files = await readPlanFiles(workspaceRoot, shownRoot); // what was read before may be half installed
  }
  if (!needsMigration(files)) return { ok: true, skipped: true, scopeKey, ...selection };

  const context = await readProjectTypeAndAspectRatio(projectId);
  const { selectedVersion } = selection;
  // Every new text is computed before the first write, so a missing version in one file leaves the
  // others untouched. Files without versions take part too: Markdown passes through unchanged,
  // while a canvas is written out again with two-space indentation.
  const replacements = files.map((file) => ({
    ...file,
    newText: naming(file, ({ name, text }) =>
      name.endsWith('.md')
        ? selectVersionSection(text, selectedVersion)
        : stageCanvasVersion(text, selectedVersion, context),
    ),
  }));
  // Has to come before replaceFiles, which deletes whatever is in the recovery folder. After a
  // failed rollback that folder may hold the last copy of the old text.
  if (manifest?.phase === 'rollback_failed') await keepRecoveryFolder(backupPath);
  const replaced = await replaceFiles({ workspaceRoot, backupPath }, replacements, {
    version: MIGRATION,
    projectId,
    scopeKey,
    ...selection,
    originalSelectedScriptVersionsExisted: selection.originalSelectedScriptVersions !== undefined,
  });
  return { ok: true, scopeKey, ...selection, manifest: replaced };
}

interface PlanFile {
  name: string;
  /** Its path in the project, for the user. */
  path: string;
  text: string;
}

/** A fault in a file is told with the file, which the user may mend. */
function naming<Result>(file: PlanFile, read: (file: PlanFile) => Result): Result {
  try {
    return read(file);
  } catch (error) {
    const message = `${file.path}: ${messageOf(error)}`;
    // The class is kept because runSinglePlanMigration derives needsRepair from it; a plain Error
    // would lose that.
    throw error instanceof UnreadableCanvas ? new UnreadableCanvas(message) : new Error(message);
  }
}

/**
 * Files that do not exist drop out, so later steps deal with existing ones alone. The reads run
 * side by side, but the result keeps the order of EPISODE_PLAN_FILES.
 */
async function readPlanFiles(workspaceRoot: string, shownRoot: string): Promise<PlanFile[]> {
  const files = EPISODE_PLAN_FILES.map(async (name): Promise<PlanFile[]> => {
    const text = await readInWorkspace(workspaceRoot, name);
    return text === undefined ? [] : [{ name, path: shownRoot + name, text }];
  });
  return (await Promise.all(files)).flat();
}

/**
 * Besides answering, this can throw: a canvas that cannot be read stops the scope here. It is
 * opened only if no Markdown file has already settled the question.
 */
function needsMigration(files: PlanFile[]): boolean {
  const canvas = files.find(({ name }) => name === 'canvas.json');
  return (
    files.some(({ name, text }) => name.endsWith('.md') && hasVersionSections(text)) ||
    (canvas !== undefined && naming(canvas, ({ text }) => canvasHasVersionGroups(text)))
  );
}

async function writeReport(projectId: string, scopes: ScopeResult[]): Promise<void> {
  const completedAt = new Date().toISOString();
  const report: PlanMigrationReport = { version: MIGRATION, projectId, completedAt, scopes };
  await writeJsonAtomic(migrationReportPath(projectId, MIGRATION), report, DURABLE);
}

/** Adds the failure to the report of earlier runs. */
async function reportFailure(
  projectId: string,
  failure: ScopeResult & { error: string },
): Promise<ScopeResult> {
  try {
    const text = await readTextIfThere(migrationReportPath(projectId, MIGRATION));
    const { scopes = [] } = text ? (parseJson(text) as Partial<PlanMigrationReport>) : {};
    // The new failure takes the place of an earlier entry for the project, so the report does not
    // hold two; episode entries stay.
    const others = scopes.filter(({ scopeKey }) => scopeKey !== PROJECT_MIGRATION_SCOPE_KEY);
    await writeReport(projectId, [...others, failure]);
    return failure;
  } catch (cause) {
    // Both messages are joined so that trouble with the report does not hide why the migration
    // failed.
    return { ...failure, error: `${failure.error}; migration report failed: ${messageOf(cause)}` };
  }
}

function markProject(projectId: string): Promise<void> {
  return withProjectLock(projectId, async () => {
    // Read again under the project lock, since the record may have changed while the scopes were
    // migrated. Writing back the copy from the start of the run would undo such a change.
    const { selectedScriptVersions: _, ...project } = await readRawProject(projectId);
    const marked = { ...project, planArtifactSchemaVersion: 1 };
    await writeJsonAtomic(getProjectJsonPath(projectId), marked, DURABLE);
  });
}
