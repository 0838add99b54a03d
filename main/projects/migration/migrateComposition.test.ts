import { existsSync, readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProjectRecord } from '../../../common/project';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { getAppDir } from '../../folders';
import { getProjectDir } from '../record/projectPaths';
import { readProjectById, withBumpedUpdatedAt, writeProjectJson } from '../record/projectRecord';
import { readCompositionMigrationReport, withScopeRecord, writeMigrationReport } from './compositionReport';
import {
  assertCanonicalCompositionMigrated,
  type LintComposition,
  setCompositionLinter,
} from './migrateComposition';
import { migrationRecoveryPath } from './migrationPlaces';

/**
 * `makeProject` is called without an id, so this has to be the one it gives by default; the files
 * are put under it.
 */
const projectId = 'p1';
const migrate = (episodeId?: string) => assertCanonicalCompositionMigrated(projectId, episodeId);
/**
 * The report holds one entry per scope: `project` for the project itself, `episode:ep-001` for an
 * episode. Undefined when nothing was recorded.
 */
const entryOf = async (scopeKey = 'project') =>
  (await readCompositionMigrationReport(projectId))?.scopes[scopeKey];
const withVariants = (...variants: object[]) => makeProject({ variants } as Partial<ProjectRecord>);
const variant = { id: 'b', compositionPath: 'compositions/b.html', isDefault: true };

const lint = vi.fn<LintComposition>();
beforeEach(() => {
  useFreshHome();
  // The reset also drops calls and answers left by the previous test, so that call counts start at
  // zero and a page passes unless a test says otherwise.
  lint.mockReset().mockResolvedValue({ lintState: 'pass', exitCode: 0 });
  setCompositionLinter(lint);
});

test('the chosen variant becomes the composition, once', async () => {
  // No id is `default`, so the flag on `b` decides, although `a` comes first in the list and by
  // id.
  await withVariants({ id: 'a', compositionPath: 'index.html' }, variant);
  putFile(projectId, 'index.html', 'old');
  putFile(projectId, 'compositions/b.html', 'new');
  // Two calls at once: the second waits for the first, finds the scope completed and returns
  // without linting again, hence the single call expected below.
  await Promise.all([migrate(), migrate()]);
  expect(readText(projectId, 'index.html')).toBe('new');
  // The chosen page is copied, not moved.
  expect(readText(projectId, 'compositions/b.html')).toBe('new');
  expect(existsSync(join(getProjectDir(projectId), 'exports/.keep'))).toBe(true);
  expect(await readProjectById(projectId)).not.toHaveProperty('variants');
  expect(await entryOf()).toMatchObject({ status: 'completed', selectedVariantId: 'b' });
  expect(lint).toHaveBeenCalledTimes(1);
});

test('a page in an older encoding moves byte for byte', async () => {
  await withVariants(variant);
  // These bytes are not valid UTF-8, so a detour through a string would replace some of them and
  // the comparison would fail.
  const page = Buffer.from([0xd6, 0xd0, 0xce, 0xc4]);
  putFile(projectId, 'compositions/b.html', page);
  await migrate();
  expect(readFileSync(join(getProjectDir(projectId), 'index.html'))).toEqual(page);
});

test('a workspace that is canonical already is only noted', async () => {
  await makeProject();
  putFile(projectId, 'index.html');
  await migrate();
  // Without a list the only variant is index.html under the id `default`. It exists, so no backup
  // is made and no check is run.
  expect(await entryOf()).toMatchObject({ selectedVariantId: 'default', backupPath: 'n/a' });
  expect(lint).not.toHaveBeenCalled();
});

test('a series has compositions in its episodes alone', async () => {
  await makeProject({ variants: [variant] } as Partial<ProjectRecord>, 1);
  await migrate();
  // The series branch answers `n/a` without looking at the listed page, which does not even exist
  // here.
  expect(await entryOf()).toMatchObject({ selectedVariantId: 'n/a' });
  putFile(projectId, 'episodes/ep-001/episode.json', JSON.stringify({ id: 'ep-001', variants: [variant] }));
  putFile(projectId, 'episodes/ep-001/compositions/b.html', 'new');
  await migrate('ep-001');
  expect(readText(projectId, 'episodes/ep-001/index.html')).toBe('new');
  // Only `variants` is gone from the record; the other fields stay.
  expect(JSON.parse(readText(projectId, 'episodes/ep-001/episode.json'))).toEqual({ id: 'ep-001' });
  expect(await entryOf('episode:ep-001')).toMatchObject({ status: 'completed' });
  putFile(projectId, 'episodes/ep-002/index.html');
  // A record cut off in the middle has to stop the migration, not pass for a workspace that has no
  // variants.
  putFile(projectId, 'episodes/ep-002/episode.json', '{"variants"');
  await expect(migrate('ep-002')).rejects.toThrow('JSON');
});

test('a failed check leaves everything as it is by then', async () => {
  await withVariants(variant);
  putFile(projectId, 'index.html', 'old');
  putFile(projectId, 'compositions/b.html', 'new');
  // Edits the page and renames the project while the check runs, as a user could. Nothing in the
  // workspace has been replaced at that point, so a rollback here would wrongly undo both edits.
  lint.mockImplementation(async () => {
    putFile(projectId, 'compositions/b.html', 'newer');
    const project = await readProjectById(projectId);
    await writeProjectJson(withBumpedUpdatedAt({ ...project!, topic: 'Renamed' }));
    return { lintState: 'issues', exitCode: 1, rawText: 'no timeline' };
  });
  // The anchored end also shows that no rollback or report failure was appended to the message.
  await expect(migrate()).rejects.toThrow(/^ZeravUrarus lint failed .*: no timeline$/);
  expect(readText(projectId, 'index.html')).toBe('old');
  expect(readText(projectId, 'compositions/b.html')).toBe('newer');
  expect(await readProjectById(projectId)).toMatchObject({ topic: 'Renamed', variants: [variant] });
  // The variant is known although the run failed, because it is recorded as pending before the
  // backup starts.
  expect(await entryOf()).toMatchObject({ status: 'failed', selectedVariantId: 'b' });
});

test('a failure after the check puts the old composition back', async () => {
  await withVariants(variant);
  putFile(projectId, 'index.html', 'old');
  putFile(projectId, 'compositions/b.html', 'new');
  // A plain file where the `exports` folder belongs makes the step right after the replacement of
  // index.html fail, so the rollback has real work to do.
  putFile(projectId, 'exports', 'no folder');
  await expect(migrate()).rejects.toThrow('EEXIST');
  expect(readText(projectId, 'index.html')).toBe('old');
  expect(await readProjectById(projectId)).toHaveProperty('variants');
});

test.each([
  { status: 'pending' },
  { status: 'failed', error: 'Disk full; rollback failed: Disk full' },
] as const)('after a run that ended as $status the only copy of the old composition is kept', async (end) => {
  // The first run leaves `old` in its recovery folder only. The list and an unfinished status are
  // then put back, so the second run finds `new` in index.html and would back that up in place of
  // `old`.
  await withVariants(variant);
  putFile(projectId, 'index.html', 'old');
  putFile(projectId, 'compositions/b.html', 'new');
  await migrate();
  // As when the new index.html is there and the new record is not.
  await withVariants(variant);
  const report = (await readCompositionMigrationReport(projectId))!;
  // Changes only how the run ended; the variant and the backup path stay as recorded.
  await writeMigrationReport(projectId, withScopeRecord(report, { ...(await entryOf())!, ...end }));
  await migrate();
  expect(readText(projectId, 'index.html')).toBe('new');
  const recovery = join(getAppDir(), 'migration-recovery', projectId, 'canonical-composition-v1');
  // Looks through all folders kept for the project, because the name under which the earlier one
  // is set aside is not this test's concern.
  const kept = readdirSync(recovery).map((name) => readFileSync(join(recovery, name, 'index.html'), 'utf8'));
  expect(kept).toContain('old');
});

test('a linter without a verdict is told apart from a faulty composition', async () => {
  await withVariants(variant);
  putFile(projectId, 'compositions/b.html', 'new');
  // First a linter that cannot be started, then one that runs out of time; neither says anything
  // about the page.
  lint.mockRejectedValueOnce(new Error('spawn ENOENT'));
  await expect(migrate()).rejects.toMatchObject({ isUnchecked: true });
  lint.mockResolvedValue({ lintState: 'timeout', exitCode: -1 });
  await expect(migrate()).rejects.toMatchObject({ isUnchecked: true });
  // The page was staged in the recovery folder only, so the workspace never got an index.html.
  expect(existsSync(join(getProjectDir(projectId), 'index.html'))).toBe(false);
});

test.each([
  ['Selected composition missing: compositions/b.html', variant],
  ['Invalid composition path: ../b.html', { id: 'b', compositionPath: '../b.html' }],
  ['Invalid composition path: b.txt', { id: 'b', compositionPath: 'b.txt' }],
])('%s', async (message, listed) => {
  await withVariants(listed);
  await expect(migrate()).rejects.toThrow(message);
  // All three fail before a variant is recorded, so the id is still the initial `unknown`, while
  // the recovery path has been worked out already.
  expect(await entryOf()).toMatchObject({
    status: 'failed',
    selectedVariantId: 'unknown',
    backupPath: migrationRecoveryPath(projectId, 'project'),
  });
});

test('ids and links do not lead elsewhere', async () => {
  await withVariants(variant);
  putFile(projectId, 'compositions/b.html', 'new');
  // The backup comes first and refuses the link, so neither the link nor the file behind it is
  // written to.
  symlinkSync(putFile(projectId, 'other.html'), join(getProjectDir(projectId), 'index.html'));
  await expect(migrate()).rejects.toThrow('Backup failed: Rollback target is not a regular file');
  await expect(migrate('../ep-001')).rejects.toThrow('Invalid episodeId: ../ep-001');
  // Here the message names the scope key built from the id, not the id itself.
  await expect(migrate('ep 1')).rejects.toThrow('Invalid migration scope: episode:ep 1');
  await expect(assertCanonicalCompositionMigrated('a/b')).rejects.toThrow('Invalid projectId: a/b');
});
