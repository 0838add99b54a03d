/*
 * Turns a workspace that lists several compositions into one with a single index.html, and holds
 * back callers until that is done. The gate calls a runner that takes a lock per project, skips
 * scopes already recorded as completed, and otherwise selects a variant, backs up, stages, lints,
 * replaces the page and finally drops the list. A `MigrationRun` is filled in along the way, so
 * that the failure path knows what to record and whether there is anything to take back. A linter
 * has to be handed in first, or any page that needs checking ends without a verdict.
 */
import { existsSync } from 'node:fs';
import { copyFile, lstat, readFile, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type { ZeravuraruLintResult } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { isPlainObject, parseJson } from '../../../common/json';
import {
  type CompositionMigrationReport,
  type CompositionMigrationScopeEntry,
  placeNamed,
} from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import {
  isPathInside,
  makeFolder,
  readTextIfThere,
  withKeyedLock,
  writeFileAtomic,
  writeJsonAtomic,
} from '../../../platform/files';
import { getProjectsDir } from '../../folders';
import { folderOf, getProjectJsonPath, resolveInWorkspace, resolveProjectJson } from '../record/projectPaths';
import { readProjectById, withProjectLock } from '../record/projectRecord';
import { readJsonRecord } from '../record/readJsonRecord';
import {
  backupMigrationFiles,
  type LegacyCompositionVariant,
  normalizeCompositionPath,
  type RollbackManifest,
  resolveCompositionFile,
  rollbackFromManifest,
} from './compositionBackup';
import {
  emptyMigrationReport,
  readCompositionMigrationReport,
  withScopeRecord,
  writeMigrationReport,
} from './compositionReport';
import {
  assertMigrationIdSegment,
  assertMigrationProjectId,
  episodeMigrationScopeKey,
  keepRecoveryFolder,
  migrationRecoveryPath,
  PROJECT_MIGRATION_SCOPE_KEY,
} from './migrationPlaces';

// Workspaces once held several variants of their composition. This makes the chosen one the workspace's index.html.

const ONLY_VARIANT: LegacyCompositionVariant = {
  id: 'default',
  compositionPath: 'index.html',
  isDefault: true,
};

/** Stands in the error of a scope whose earlier files lie in its recovery folder only. */
const ROLLBACK_FAILED = '; rollback failed: ';

/** Checks the composition of a folder. Throws when the linter cannot be started. */
export type LintComposition = (
  folder: string,
) => Promise<Pick<ZeravuraruLintResult, 'lintState' | 'exitCode' | 'rawText'>>;

/**
 * Throws until a linter is set; `lintStagedComposition` catches that like any failed start, so it
 * counts as unchecked and not as a faulty page.
 */
let lintComposition: LintComposition = () => {
  throw new Error('no composition linter is set up');
};

/** Hands in the linter that checks a page before it becomes the composition. */
export function setCompositionLinter(lint: LintComposition): void {
  lintComposition = lint;
}

export class CanonicalCompositionMigrationError extends Error {
  override name = 'CanonicalCompositionMigrationError';
  constructor(
    message: string,
    readonly projectId: string,
    readonly episodeId?: string,
    /** The linter gave no verdict on this machine: nothing was changed, and nothing is known to be wrong. */
    readonly isUnchecked = false,
  ) {
    super(message);
  }
}

/**
 * Marks a failure that says nothing about the page. `reportFailure` turns it into `isUnchecked`;
 * any other error leaves that false.
 */
class NoVerdict extends Error {}

/**
 * The gate before any work on a composition: changes an old workspace once, and afterwards costs one small read.
 * Throws `CanonicalCompositionMigrationError` when that fails; the workspace is then as it was.
 */
export async function assertCanonicalCompositionMigrated(
  projectId: string,
  episodeId?: string,
): Promise<void> {
  const result = await runCanonicalCompositionMigration(projectId, episodeId);
  if (result.ok) return;
  throw new CanonicalCompositionMigrationError(result.error, projectId, episodeId, result.isUnchecked);
}

/**
 * `report` is the state in memory, which holds the latest outcome even when writing it to disk
 * failed.
 */
export type CompositionMigrationResult =
  | { ok: true; report: CompositionMigrationReport }
  | { ok: false; error: string; isUnchecked: boolean; report: CompositionMigrationReport };

/** Never throws. Runs of one project go one after the other. */
export function runCanonicalCompositionMigration(
  projectId: string,
  episodeId?: string,
): Promise<CompositionMigrationResult> {
  // One lock for the whole project, not per episode: all scopes share one report file, and two
  // runs that read and write it at once would lose each other's entry.
  return withKeyedLock(`composition-migration:${projectId}`, async () => {
    // These values are what gets recorded if the run fails before better ones are known.
    const run: MigrationRun = {
      scopeKey: episodeId === undefined ? PROJECT_MIGRATION_SCOPE_KEY : episodeMigrationScopeKey(episodeId),
      report: emptyMigrationReport(),
      selectedVariantId: 'unknown',
      backupPath: 'unavailable',
    };
    try {
      // Comes before the report is read, because the id becomes part of that path.
      assertMigrationProjectId(projectId);
      if (episodeId !== undefined) assertMigrationIdSegment('episodeId', episodeId);
      run.report = (await readCompositionMigrationReport(projectId)) ?? run.report;
      const known = run.report.scopes?.[run.scopeKey];
      // The cheap way out: the workspace itself is not looked at again once its scope is
      // completed.
      if (known?.status === 'completed') return { ok: true, report: run.report };
      // Keeps the earlier choice in the record in case this run fails before it makes its own.
      if (known) run.selectedVariantId = known.selectedVariantId;
      run.backupPath = migrationRecoveryPath(projectId, run.scopeKey);
      // Either the process ended in the middle or the rollback did not finish, so the recovery
      // folder may hold the only copy of the old page. It is set aside before the new backup takes
      // its place. After an ordinary failure the workspace still has its files and the folder can
      // be reused.
      const wasCutShort = known?.status === 'pending' || known?.error?.includes(ROLLBACK_FAILED);
      if (wasCutShort) await keepRecoveryFolder(run.backupPath);
      Object.assign(run, await migrateScope(projectId, episodeId, run));
      // Inside the `try` on purpose: if this write fails after a page was replaced, the manifest
      // is set and the workspace is rolled back.
      await recordScope(projectId, run, { status: 'completed' });
      return { ok: true, report: run.report };
    } catch (cause) {
      return reportFailure(projectId, run, cause);
    }
  });
}

interface MigrationRun {
  scopeKey: string;
  report: CompositionMigrationReport;
  selectedVariantId: string;
  backupPath: string;
  /**
   * Set once the check has passed. Its presence alone decides whether a failure triggers a
   * rollback.
   */
  manifest?: RollbackManifest;
}

async function recordScope(
  projectId: string,
  run: MigrationRun,
  outcome: Pick<CompositionMigrationScopeEntry, 'status' | 'error'>,
): Promise<void> {
  const { scopeKey, selectedVariantId, backupPath } = run;
  const completedAt = new Date().toISOString();
  // Updated before the write, so the result carries the outcome even if the disk refuses it. The
  // entry is replaced as a whole, so an old `error` disappears when a later run completes.
  run.report = withScopeRecord(run.report, {
    scopeKey,
    selectedVariantId,
    backupPath,
    completedAt,
    ...outcome,
  });
  await writeMigrationReport(projectId, run.report);
}

async function migrateScope(
  projectId: string,
  episodeId: string | undefined,
  run: MigrationRun,
): Promise<Pick<MigrationRun, 'selectedVariantId' | 'backupPath'>> {
  const { backupPath } = run;
  const project = await readProjectById(projectId);
  if (!project) throw new Error(`Project not found: ${projectId}`);
  // The compositions of a series lie in its episodes, so at project level only the list is
  // dropped.
  if (!episodeId && isSeriesWorkspace(project)) {
    await removeLegacyVariants(projectId, getProjectJsonPath(projectId));
    return { selectedVariantId: 'n/a', backupPath: 'n/a' };
  }

  const folder = folderOf(placeNamed({ projectId, episodeId }));
  const workspaceRoot = await resolveWorkspaceRealPath(folder);
  const recordFile = episodeId ? resolveInWorkspace(folder, 'episode.json') : resolveProjectJson(projectId);
  const variants = variantsOf(await readJsonRecord(recordFile));
  const selected = selectCanonicalVariant(variants);
  // Every listed path is checked, not just the selected one, so a single invalid entry stops the
  // migration.
  const paths = variants.map(({ compositionPath }) => normalizeCompositionPath(compositionPath));
  const index = join(workspaceRoot, 'index.html');
  // Holds for a workspace without a list, and for one whose entries all name index.html. If the
  // file is missing, the run goes on and fails below with `Selected composition missing`.
  const isCanonical = paths.every((path) => path === 'index.html') && existsSync(index);
  if (isCanonical) {
    await removeLegacyVariants(projectId, recordFile);
    return { selectedVariantId: selected.id, backupPath: 'n/a' };
  }
  const page = resolveCompositionFile(workspaceRoot, selected.compositionPath);
  if (!existsSync(page)) throw new Error(`Selected composition missing: ${selected.compositionPath}`);

  run.selectedVariantId = selected.id;
  // Written before the backup, so that a run cut short from here on is recognized by the next one.
  await recordScope(projectId, run, { status: 'pending' });
  const manifest = await backupMigrationFiles(workspaceRoot, backupPath, projectId, episodeId, variants);
  // The page is copied once, and that copy is both checked and installed; an edit made during the
  // check cannot slip in unchecked. The recovery folder exists only after the backup, so the order
  // matters.
  const staged = join(backupPath, 'staged-index.html');
  await copyFile(page, staged);
  await lintStagedComposition(workspaceRoot, staged, backupPath);
  run.manifest = manifest; // only from here on is there anything to take back
  // Read as bytes, without an encoding, so a page that is not UTF-8 arrives unchanged.
  await atomicReplaceFile(index, await readFile(staged));
  await writeFileAtomic(resolveInWorkspace(workspaceRoot, 'exports', '.keep'), '');
  // Last, because the list is what a repeated run selects from if an earlier step fails.
  await removeLegacyVariants(projectId, recordFile);
  return { selectedVariantId: selected.id, backupPath };
}

/** Where a workspace really lies, which must be in the projects folder. */
async function resolveWorkspaceRealPath(folder: string): Promise<string> {
  const workspaceRoot = await realpath(folder);
  // Both sides are resolved, so a projects folder that is itself reached through a link does not
  // count as an escape.
  if (isPathInside(await realpath(getProjectsDir()), workspaceRoot)) return workspaceRoot;
  throw new Error(`Workspace path escapes projects directory: ${folder}`);
}

/**
 * Never returns an empty list, which `selectCanonicalVariant` relies on. A missing path becomes an
 * empty string, which the path check then refuses for lacking `.html`.
 */
function variantsOf(record: Record<string, unknown> | undefined): LegacyCompositionVariant[] {
  const listed = Array.isArray(record?.variants) ? record.variants.filter(isPlainObject) : [];
  if (listed.length === 0) return [ONLY_VARIANT];
  return listed.map(({ id, compositionPath, isDefault }) => ({
    id: String(id),
    compositionPath: String(compositionPath ?? ''),
    isDefault: isDefault === true,
  }));
}

/**
 * The id `default` wins, then the first entry flagged as default, then the lowest id. With `a` and
 * a flagged `b` the result is `b`; without the flag it is `a`. Sorting works on a copy, so that
 * the two searches still see the stored order.
 */
function selectCanonicalVariant(variants: LegacyCompositionVariant[]): LegacyCompositionVariant {
  const byId = [...variants].sort((one, other) => one.id.localeCompare(other.id));
  return (
    variants.find(({ id }) => id === 'default') ?? variants.find(({ isDefault }) => isDefault) ?? byId[0]!
  );
}

async function lintStagedComposition(
  workspaceRoot: string,
  staged: string,
  backupPath: string,
): Promise<void> {
  // The linter takes a folder, so the staged page is placed in one under the name it will have in
  // the workspace.
  const folder = join(backupPath, 'lint-workspace');
  await makeFolder(folder);
  await copyFile(staged, join(folder, 'index.html'));
  let result: Awaited<ReturnType<LintComposition>>;
  try {
    result = await lintComposition(folder);
  } catch (error) {
    throw new NoVerdict(`The composition could not be checked: ${messageOf(error)}`);
  }
  const { lintState, exitCode, rawText } = result;
  // Both signs are needed. `issues` with exit code 1 is a faulty page; `timeout` with -1, or
  // `pass` with a code other than 0, is no verdict.
  if (lintState === 'pass' && exitCode === 0) return;
  const reason = rawText ? `: ${rawText}` : '';
  const message = `ZeravUrarus lint failed for staged canonical index in ${workspaceRoot}${reason}`;
  // A linter that ran out of time or died has found nothing wrong.
  throw lintState === 'issues' ? new Error(message) : new NoVerdict(message);
}

async function atomicReplaceFile(target: string, page: Uint8Array): Promise<void> {
  const found = await lstat(target).catch(() => undefined);
  // The write is meant for the workspace's own file, not for one that a link points to. A missing
  // target is fine.
  if (found?.isSymbolicLink()) throw new Error(`Refusing to replace symlink: ${target}`);
  await writeFileAtomic(target, page);
}

/** Drops the list of variants from project.json or episode.json and leaves everything else. */
function removeLegacyVariants(projectId: string, recordFile: string): Promise<void> {
  return withProjectLock(projectId, async () => {
    // Read again under the lock, since the record may have changed since the variants were taken
    // from it. A missing file counts as an empty record and is not created.
    const record = parseJson((await readTextIfThere(recordFile)) ?? '{}') as Record<string, unknown>;
    if (!('variants' in record)) return;
    const { variants: _, ...rest } = record;
    await writeJsonAtomic(recordFile, rest);
  });
}

/**
 * Rolls back first and records afterwards, so the recorded error includes a failed rollback, for
 * example `Disk full; rollback failed: Disk full`. The next run searches for that very text.
 * Failures of either step are added to the message instead of being thrown.
 */
async function reportFailure(
  projectId: string,
  run: MigrationRun,
  cause: unknown,
): Promise<CompositionMigrationResult> {
  let error = messageOf(cause);
  if (run.manifest) {
    await rollbackFromManifest(run.manifest, projectId).catch((failure) => {
      error += `${ROLLBACK_FAILED}${messageOf(failure)}`;
    });
  }
  await recordScope(projectId, run, { status: 'failed', error }).catch((failure) => {
    error += `; report write failed: ${messageOf(failure)}`;
    // The entry is there, because `recordScope` puts it into `run.report` before it writes; only
    // its text is extended here.
    run.report = withScopeRecord(run.report, { ...run.report.scopes[run.scopeKey]!, error });
  });
  return { ok: false, error, isUnchecked: cause instanceof NoVerdict, report: run.report };
}
