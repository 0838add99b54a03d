/*
 * Replaces a group of workspace files through a journal on disk. Old and new texts go to the
 * recovery folder first, then a manifest with their hashes, and only then is the workspace
 * touched. The manifest object is shared and mutated by installation, rollback and completion, and
 * is saved after each step so that its phase on disk keeps up. A later run hands a manifest still
 * in phase "prepared" to settlePreparedPlanScope, which judges by the files' hashes and either
 * completes the phase or restores the old texts.
 */
import { createHash } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../common/errors';
import { readTextIfThere, writeFileAtomic, writeJsonAtomic } from '../../../platform/files';
import { makeRecoveryFolder } from './migrationPlaces';

// Files of a workspace that change together or not at all. The old and the new ones are stored first, beside a manifest
// that tells how far their replacement has come, so that the next run can settle what a crash has left half done.

/** What the next run relies on must outlive a loss of power. */
export const DURABLE = { durable: true };

interface ReplacedFile {
  relativePath: string;
  existed: true;
  /**
   * Hash of the old text; a backup that does not match it is not restored.
   */
  sourceHash: string;
  /**
   * Hash of the new text; a workspace file that matches it counts as installed.
   */
  stagedHash: string;
  /**
   * Hash of what was read back from the workspace after installation; absent until then.
   */
  targetHash?: string;
  installState: 'pending' | 'installed';
  restoreState: 'pending' | 'restored';
}

/** What a replacement is for. */
interface PlanMigrationHead {
  version: 'single-plan-v1';
  projectId: string;
  scopeKey: string;
  selectedVersion: string;
  originalSelectedScriptVersions?: string[];
  /**
   * Tells a list that was missing from one that was there, since an undefined list simply vanishes
   * from the JSON.
   */
  originalSelectedScriptVersionsExisted: boolean;
}

/**
 * Starts as "prepared" and ends in one of the other three phases. A manifest found as "prepared"
 * therefore means that the run which wrote it did not finish.
 */
export interface PlanMigrationManifest extends PlanMigrationHead {
  phase: 'prepared' | 'committed' | 'rolled_back' | 'rollback_failed';
  workspaceRoot: string;
  backupPath: string;
  files: ReplacedFile[];
  preparedAt: string;
  completedAt?: string;
  error?: string;
  rollbackPhase?: 'prevalidating' | 'staging' | 'restoring' | 'validating' | 'failed';
  rollbackError?: string;
}

/** Stores and then replaces the files; after a failure the old ones are back. */
export async function replaceFiles(
  { workspaceRoot, backupPath }: Pick<PlanMigrationManifest, 'workspaceRoot' | 'backupPath'>,
  files: { name: string; text: string; newText: string }[],
  head: PlanMigrationHead,
): Promise<PlanMigrationManifest> {
  // This deletes an earlier backup, so the caller must first have settled a "prepared" manifest
  // and moved a "rollback_failed" folder away.
  await makeRecoveryFolder(backupPath);
  for (const { name, text, newText } of files) {
    await writeFileAtomic(join(backupPath, 'original', name), text, DURABLE);
    await writeFileAtomic(join(backupPath, 'staged', name), newText, DURABLE);
  }
  const manifest: PlanMigrationManifest = {
    ...head,
    phase: 'prepared',
    workspaceRoot,
    backupPath,
    files: files.map(({ name, text, newText }) => ({
      relativePath: name,
      existed: true,
      sourceHash: hashOf(text),
      stagedHash: hashOf(newText),
      installState: 'pending',
      restoreState: 'pending',
    })),
    preparedAt: new Date().toISOString(),
  };
  // Written after both copies of every file and before the first installation. A crash before this
  // point leaves no manifest and an untouched workspace; after it, the next run has all it needs
  // to go either way.
  await writeManifest(manifest);
  await install(manifest);
  return manifest;
}

/** Puts the new files in place one by one; a failure puts the old ones back. */
async function install(manifest: PlanMigrationManifest): Promise<void> {
  const { workspaceRoot, backupPath } = manifest;
  try {
    for (const file of manifest.files) {
      const target = join(workspaceRoot, file.relativePath);
      const newText = await readFile(join(backupPath, 'staged', file.relativePath), 'utf8');
      await writeFileAtomic(target, newText, DURABLE);
      // Reads the file back instead of relying on the write, so a text that did not arrive intact
      // leads to a rollback.
      file.targetHash = hashOf(await readFile(target, 'utf8'));
      if (file.targetHash !== file.stagedHash)
        throw new Error(`Installed hash mismatch: ${file.relativePath}`);
      file.installState = 'installed';
      // A crash may fall between the file's write and this one, leaving "pending" beside an
      // installed file. That is why settling compares hashes and does not look at installState.
      await writeManifest(manifest);
    }
    // Still inside the try: if the commit cannot be recorded, the old files come back as well.
    await finish(manifest, { phase: 'committed' });
  } catch (cause) {
    try {
      await rollbackPlanScope(manifest);
      await finish(manifest, { phase: 'rolled_back', error: messageOf(cause) });
    } catch (failure) {
      const rollbackError = messageOf(failure);
      await finish(manifest, { phase: 'rollback_failed', rollbackPhase: 'failed', rollbackError });
    }
    // The caller gets the original error even after a successful rollback, so a normal return from
    // replaceFiles means that the new files are in place.
    throw cause;
  }
}

/** An earlier run stopped half way: either it had installed everything, or the old files come back. */
export async function settlePreparedPlanScope(
  manifest: PlanMigrationManifest,
): Promise<PlanMigrationManifest['phase']> {
  // With two files, one matching its staged hash and one not, the result is incomplete and both go
  // back. If both match, the crash came after the last installation and only the commit is
  // recorded.
  const installed = await Promise.all(
    manifest.files.map(async ({ relativePath, stagedHash }) => {
      const text = await readTextIfThere(join(manifest.workspaceRoot, relativePath));
      return text !== undefined && hashOf(text) === stagedHash;
    }),
  );
  const isComplete = installed.every(Boolean);
  // If this throws, the phase stays "prepared", so the next run tries to settle the scope again.
  if (!isComplete) await rollbackPlanScope(manifest);
  await finish(manifest, { phase: isComplete ? 'committed' : 'rolled_back' });
  return manifest.phase;
}

/** Checks every stored file before it touches the workspace; when it fails on the way, the new files are put back. */
async function rollbackPlanScope(manifest: PlanMigrationManifest): Promise<void> {
  const { files, workspaceRoot, backupPath } = manifest;
  // Records the step on disk before it begins, so a manifest left behind shows how far the
  // rollback came.
  const enter = (rollbackPhase: PlanMigrationManifest['rollbackPhase']) => {
    manifest.rollbackPhase = rollbackPhase;
    return writeManifest(manifest);
  };
  await enter('prevalidating');
  const stored = [];
  // The loop goes through all files before one is written. A damaged backup of the second file
  // thus stops the rollback while the first is still as it was.
  for (const file of files) {
    const name = file.relativePath;
    const original = await readTextIfThere(join(backupPath, 'original', name));
    const staged = await readTextIfThere(join(backupPath, 'staged', name));
    if (original === undefined || hashOf(original) !== file.sourceHash)
      throw new Error(`Corrupt backup: ${name}`);
    // The staged text is checked too because it is what gets written back if restoring fails.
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
    // Only files marked as restored are turned back to the new text, and their mark is reset to
    // match.
    for (const { file, staged, target } of stored.filter(({ file }) => file.restoreState === 'restored')) {
      await writeFileAtomic(target, staged, DURABLE);
      file.restoreState = 'pending';
    }
    throw cause;
  }
}

/**
 * A missing target is fine, as restoring creates it again. A missing workspace folder, or
 * something other than a file in the target's place, is an error.
 */
async function assertRollbackTarget(workspaceRoot: string, name: string): Promise<void> {
  const folder = await stat(workspaceRoot).catch(() => undefined);
  if (!folder?.isDirectory())
    throw new Error(`Invalid rollback target parent for ${name}: expected directory`);
  const target = await stat(join(workspaceRoot, name)).catch(() => undefined);
  if (target && !target.isFile())
    throw new Error(`Invalid rollback target for ${name}: expected regular file`);
}

export async function readManifest(backupPath: string): Promise<PlanMigrationManifest | undefined> {
  const text = await readTextIfThere(join(backupPath, 'manifest.json'));
  return text === undefined ? undefined : JSON.parse(text);
}

function writeManifest(manifest: PlanMigrationManifest): Promise<void> {
  return writeJsonAtomic(join(manifest.backupPath, 'manifest.json'), manifest, DURABLE);
}

/**
 * Changes the manifest it is given, so callers see the new phase on their own object. Fields not
 * named in the outcome, such as an earlier rollbackPhase, stay.
 */
function finish(manifest: PlanMigrationManifest, outcome: Partial<PlanMigrationManifest>): Promise<void> {
  Object.assign(manifest, outcome, { completedAt: new Date().toISOString() });
  return writeManifest(manifest);
}

/**
 * Hashes the decoded string, so texts must be read as UTF-8 on both sides of a comparison.
 */
const hashOf = (text: string) => createHash('sha256').update(text).digest('hex');
