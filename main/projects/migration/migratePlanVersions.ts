import { createHash } from 'node:crypto';
import { readFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isPlainObject } from '../../../common/json';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import { EPISODE_PLAN_FILES } from '../../../common/storyboard';
import { readTextIfThere, withKeyedLock, writeFileAtomic, writeJsonAtomic } from '../../../platform/files';
import { assertSafeProjectId, getProjectDir, getProjectJsonPath } from '../projectPaths';
import { withProjectLock } from '../projectRecord';
import { readProjectTypeAndAspectRatio } from '../visualSpecStore';
import {
  assertMigrationId,
  makeRecoveryFolder,
  migrationRecoveryPath,
  migrationReportPath,
  migrationScopeKey,
  PROJECT_SCOPE_KEY,
} from './migrationPlaces';
import {
  canvasHasVersionGroups,
  hasVersionSections,
  selectCanvasVersion,
  selectVersionSection,
} from './selectPlanVersion';

// Plan documents once held several versions side by side, of which project.json named the chosen one. This keeps
// that version alone. Each scope stores its old and new files first, so that a crash in between can be settled.

const MIGRATION = 'single-plan-v1';
const DEFAULT_VERSION = 'VERSION_001';
/** What the next run relies on must outlive a loss of power. */
const DURABLE = { durable: true };

interface Selection {
  selectedVersion: string;
  /** The list found in project.json, if there was one. */
  originalSelectedScriptVersions?: string[];
}

interface MigratedFile {
  relativePath: string;
  existed: true;
  sourceHash: string;
  stagedHash: string;
  targetHash?: string;
  installState: 'pending' | 'installed';
  restoreState: 'pending' | 'restored';
}

interface Manifest extends Selection {
  version: typeof MIGRATION;
  projectId: string;
  scopeKey: string;
  originalSelectedScriptVersionsExisted: boolean;
  phase: 'prepared' | 'committed' | 'rolled_back' | 'rollback_failed';
  workspaceRoot: string;
  backupPath: string;
  files: MigratedFile[];
  preparedAt: string;
  completedAt?: string;
  error?: string;
  rollbackPhase?: 'prevalidating' | 'staging' | 'restoring' | 'validating' | 'failed';
  rollbackError?: string;
}

interface ScopeResult extends Partial<Selection> {
  ok: boolean;
  /** Nothing had to change. */
  skipped?: boolean;
  scopeKey: string;
  manifest?: Manifest;
  error?: string;
}

export class PlanArtifactSingleVersionMigrationError extends Error {
  override name = 'PlanArtifactSingleVersionMigrationError';
  constructor(
    message: string,
    readonly projectId: string,
    readonly episodeId?: string,
  ) {
    super(message);
  }
}

/** Keeps one version of a project's plan documents. A project that is marked as done costs one read. */
export function migratePlanArtifactsToSingleVersion(projectId: string): Promise<void> {
  return withKeyedLock(`plan-migration:${projectId}`, async () => {
    const { ok, error } = await runSinglePlanMigration(projectId);
    if (ok) return;
    throw new PlanArtifactSingleVersionMigrationError(error || 'Plan artifact migration failed', projectId);
  });
}

async function runSinglePlanMigration(projectId: string): Promise<ScopeResult> {
  let selection: Selection | undefined;
  try {
    assertSafeProjectId(projectId);
    const project = await readRawProject(projectId);
    if (project.planArtifactSchemaVersion === 1)
      return { ok: true, skipped: true, scopeKey: PROJECT_SCOPE_KEY };
    selection = resolveSelectedScriptVersion(project.selectedScriptVersions);

    const scopes = [await migratePlanScope(projectId, undefined, selection)];
    for (const episodeId of episodeIdsOf(project)) {
      scopes.push(await migratePlanScope(projectId, episodeId, selection));
    }
    await writeReport(projectId, scopes);
    await markProject(projectId);
    return {
      ok: true,
      skipped: scopes.every(({ skipped }) => skipped),
      scopeKey: PROJECT_SCOPE_KEY,
      ...selection,
    };
  } catch (cause) {
    const failure = { ok: false, scopeKey: PROJECT_SCOPE_KEY, ...selection, error: messageOf(cause) };
    return reportFailure(projectId, failure);
  }
}

async function readRawProject(projectId: string): Promise<Record<string, unknown>> {
  return JSON.parse(await readFile(getProjectJsonPath(projectId), 'utf8')) as Record<string, unknown>;
}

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
  return { selectedVersion, originalSelectedScriptVersions: stored as string[] };
}

function episodeIdsOf(project: Record<string, unknown>): string[] {
  const { episodes } = project;
  if (!Array.isArray(episodes) || !isSeriesWorkspace(project as unknown as ProjectRecord)) return [];
  return episodes.flatMap((episode) => (isPlainObject(episode) && episode.id ? [String(episode.id)] : []));
}

async function migratePlanScope(
  projectId: string,
  episodeId: string | undefined,
  selection: Selection,
): Promise<ScopeResult> {
  if (episodeId !== undefined) assertMigrationId('episodeId', episodeId);
  const scopeKey = migrationScopeKey(episodeId);
  const backupPath = migrationRecoveryPath(MIGRATION, projectId, scopeKey);
  const workspaceRoot = join(getProjectDir(projectId), ...(episodeId ? ['episodes', episodeId] : []));
  let files = await readPlanFiles(workspaceRoot);

  const manifest = await readManifest(backupPath);
  if (manifest?.phase === 'committed' && !needsMigration(files)) {
    return { ok: true, skipped: true, scopeKey, selectedVersion: manifest.selectedVersion, manifest };
  }
  if (manifest?.phase === 'prepared') {
    const settled = await settlePreparedScope({ ...manifest, workspaceRoot, backupPath });
    if (settled.phase === 'committed') return { ok: true, scopeKey, ...selection, manifest: settled };
    files = await readPlanFiles(workspaceRoot); // what was read before may be half installed
  }
  if (!needsMigration(files)) return { ok: true, skipped: true, scopeKey, ...selection };

  const context = await readProjectTypeAndAspectRatio(projectId);
  const staged = files.map(({ name, text }) => ({
    name,
    text,
    newText: name.endsWith('.md')
      ? selectVersionSection(text, selection.selectedVersion)
      : selectCanvasVersion(text, selection.selectedVersion, context),
  }));
  // After a failed way back, the only whole copy of the old files may lie there.
  if (manifest?.phase === 'rollback_failed') await rename(backupPath, `${backupPath}.kept-${Date.now()}`);
  await makeRecoveryFolder(backupPath);
  for (const { name, text, newText } of staged) {
    await writeFileAtomic(join(backupPath, 'original', name), text, DURABLE);
    await writeFileAtomic(join(backupPath, 'staged', name), newText, DURABLE);
  }
  const prepared: Manifest = {
    version: MIGRATION,
    projectId,
    scopeKey,
    ...selection,
    originalSelectedScriptVersionsExisted: selection.originalSelectedScriptVersions !== undefined,
    phase: 'prepared',
    workspaceRoot,
    backupPath,
    files: staged.map(({ name, text, newText }) => ({
      relativePath: name,
      existed: true,
      sourceHash: hashOf(text),
      stagedHash: hashOf(newText),
      installState: 'pending',
      restoreState: 'pending',
    })),
    preparedAt: new Date().toISOString(),
  };
  await writeManifest(prepared);
  await install(prepared);
  return { ok: true, scopeKey, ...selection, manifest: prepared };
}

interface PlanFile {
  name: string;
  text: string;
}

async function readPlanFiles(workspaceRoot: string): Promise<PlanFile[]> {
  const files = EPISODE_PLAN_FILES.map(async (name): Promise<PlanFile[]> => {
    const text = await readTextIfThere(join(workspaceRoot, name));
    return text === undefined ? [] : [{ name, text }];
  });
  return (await Promise.all(files)).flat();
}

function needsMigration(files: PlanFile[]): boolean {
  const canvas = files.find(({ name }) => name === 'canvas.json');
  return (
    files.some(({ name, text }) => name.endsWith('.md') && hasVersionSections(text)) ||
    (canvas !== undefined && canvasHasVersionGroups(canvas.text))
  );
}

/** Puts the new files in place one by one; a failure puts the old ones back. */
async function install(manifest: Manifest): Promise<void> {
  const { workspaceRoot, backupPath } = manifest;
  try {
    for (const file of manifest.files) {
      const target = join(workspaceRoot, file.relativePath);
      const newText = await readFile(join(backupPath, 'staged', file.relativePath), 'utf8');
      await writeFileAtomic(target, newText, DURABLE);
      file.targetHash = hashOf(await readFile(target, 'utf8'));
      if (file.targetHash !== file.stagedHash)
        throw new Error(`Installed hash mismatch: ${file.relativePath}`);
      file.installState = 'installed';
      await writeManifest(manifest);
    }
    await finish(manifest, { phase: 'committed' });
  } catch (cause) {
    try {
      await rollBack(manifest);
      await finish(manifest, { phase: 'rolled_back', error: messageOf(cause) });
    } catch (failure) {
      const rollbackError = messageOf(failure);
      await finish(manifest, { phase: 'rollback_failed', rollbackPhase: 'failed', rollbackError });
    }
    throw cause;
  }
}

/** An earlier run stopped half way: either it had installed everything, or the old files come back. */
async function settlePreparedScope(manifest: Manifest): Promise<Manifest> {
  const installed = await Promise.all(
    manifest.files.map(async ({ relativePath, stagedHash }) => {
      const text = await readTextIfThere(join(manifest.workspaceRoot, relativePath));
      return text !== undefined && hashOf(text) === stagedHash;
    }),
  );
  if (installed.every(Boolean)) return finish(manifest, { phase: 'committed' });
  await rollBack(manifest);
  return finish(manifest, { phase: 'rolled_back' });
}

/** Checks every stored file before it touches the workspace; when it fails on the way, the new files are put back. */
async function rollBack(manifest: Manifest): Promise<void> {
  const { files, workspaceRoot, backupPath } = manifest;
  const enter = (rollbackPhase: Manifest['rollbackPhase']) => {
    manifest.rollbackPhase = rollbackPhase;
    return writeManifest(manifest);
  };
  await enter('prevalidating');
  const stored = [];
  for (const file of files) {
    const name = file.relativePath;
    const original = await readTextIfThere(join(backupPath, 'original', name));
    const staged = await readTextIfThere(join(backupPath, 'staged', name));
    if (original === undefined || hashOf(original) !== file.sourceHash)
      throw new Error(`Corrupt backup: ${name}`);
    if (staged === undefined || hashOf(staged) !== file.stagedHash)
      throw new Error(`Corrupt staged file: ${name}`);
    await assertRollbackTarget(workspaceRoot, name);
    stored.push({ file, original, staged, target: join(workspaceRoot, name) });
  }
  try {
    await enter('restoring');
    for (const { file, original, target } of stored) {
      await writeFileAtomic(target, original, DURABLE);
      file.restoreState = 'restored';
      await writeManifest(manifest);
    }
    await enter('validating');
    for (const { file, target } of stored) {
      if (hashOf(await readFile(target, 'utf8')) === file.sourceHash) continue;
      throw new Error(`Restored hash mismatch: ${file.relativePath}`);
    }
  } catch (cause) {
    for (const { file, staged, target } of stored.filter(({ file }) => file.restoreState === 'restored')) {
      await writeFileAtomic(target, staged, DURABLE);
      file.restoreState = 'pending';
    }
    throw cause;
  }
}

async function assertRollbackTarget(workspaceRoot: string, name: string): Promise<void> {
  const folder = await stat(workspaceRoot).catch(() => undefined);
  if (!folder?.isDirectory())
    throw new Error(`Invalid rollback target parent for ${name}: expected directory`);
  const target = await stat(join(workspaceRoot, name)).catch(() => undefined);
  if (target && !target.isFile())
    throw new Error(`Invalid rollback target for ${name}: expected regular file`);
}

async function readManifest(backupPath: string): Promise<Manifest | undefined> {
  const text = await readTextIfThere(join(backupPath, 'manifest.json'));
  return text === undefined ? undefined : (JSON.parse(text) as Manifest);
}

function writeManifest(manifest: Manifest): Promise<void> {
  return writeJsonAtomic(join(manifest.backupPath, 'manifest.json'), manifest, DURABLE);
}

async function finish(manifest: Manifest, outcome: Partial<Manifest>): Promise<Manifest> {
  Object.assign(manifest, outcome, { completedAt: new Date().toISOString() });
  await writeManifest(manifest);
  return manifest;
}

async function writeReport(projectId: string, scopes: ScopeResult[]): Promise<void> {
  const completedAt = new Date().toISOString();
  const report = { version: MIGRATION, projectId, completedAt, scopes };
  await writeJsonAtomic(migrationReportPath(MIGRATION, projectId), report, DURABLE);
}

/** Adds the failure to the report of earlier runs. */
async function reportFailure(
  projectId: string,
  failure: ScopeResult & { error: string },
): Promise<ScopeResult> {
  try {
    const text = await readTextIfThere(migrationReportPath(MIGRATION, projectId));
    const { scopes = [] } = text ? (JSON.parse(text) as { scopes?: ScopeResult[] }) : {};
    const others = scopes.filter(({ scopeKey }) => scopeKey !== PROJECT_SCOPE_KEY);
    await writeReport(projectId, [...others, failure]);
    return failure;
  } catch (cause) {
    return { ...failure, error: `${failure.error}; migration report failed: ${messageOf(cause)}` };
  }
}

function markProject(projectId: string): Promise<void> {
  return withProjectLock(projectId, async () => {
    const { selectedScriptVersions: _, ...project } = await readRawProject(projectId);
    const marked = { ...project, planArtifactSchemaVersion: 1 };
    await writeJsonAtomic(getProjectJsonPath(projectId), marked, DURABLE);
  });
}

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex');
const messageOf = (cause: unknown) => (cause instanceof Error ? cause.message : String(cause));
