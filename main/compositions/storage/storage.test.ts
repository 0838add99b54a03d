/*
 * Runs the cache scan and cleanup on a real temporary folder with three projects. The steps build
 * on each other: the first scan is handed to both cleanups, and the second cleanup works on what
 * the first has left.
 */
import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { cleanupZeravurarusCache, scanZeravurarusCache } from './zeravurarusCache';

const projects = mkdtempSync(join(tmpdir(), 'projects-'));
function put(path: string, bytes: number | string): void {
  mkdirSync(dirname(join(projects, path)), { recursive: true });
  writeFileSync(join(projects, path), typeof bytes === 'string' ? bytes : Buffer.alloc(bytes));
}

test('caches are measured, cleaned by kind, and nothing else is touched', async () => {
  // The spaces around the topic show that it is trimmed; b has no project.json and is listed by
  // its folder name.
  put('a/project.json', '{"topic": " 茶 "}');
  put('a/index.html', 10);
  put('a/.zeravurarus/prepared-assets/x', 2_000_000);
  put('a/.zeravurarus/deep/film.tmp-1', 500);
  put('b/renders/work-1/frame', 300);
  // An empty work folder is not counted by the scan, yet the cleanup must remove it.
  mkdirSync(join(projects, 'b/renders/work-2'));
  put('b/renders/film.mp4', 900);
  put('c/index.html', 10);
  mkdirSync(join(projects, 'c/.zeravurarus'));

  const before = await scanZeravurarusCache(projects);
  expect(before.projects.map(({ topic }) => topic)).toEqual(['茶', 'b']);
  expect(before.projects[0]).toMatchObject({ tempBytes: 500, tempFileCount: 1 });
  expect(before.projects[0]!.preparedAssetsBytes).toBeGreaterThanOrEqual(2_000_000);
  expect(before.projects[1]).toMatchObject({ totalBytes: 300, renderWorkDirCount: 1 });

  const files = await cleanupZeravurarusCache(projects, { scope: 'tempFiles' }, before);
  expect(files).toMatchObject({ deletedBytes: 500, deletedFileCount: 1, affectedProjectCount: 1 });
  // The first two ids do not name a folder directly inside the projects folder and are dropped, so
  // one project is affected.
  const projectIds = ['../x', '.', 'b'];
  const all = await cleanupZeravurarusCache(projects, { scope: 'all', projectIds }, before);
  expect(all).toMatchObject({ deletedBytes: 300, deletedFileCount: 0, affectedProjectCount: 1 });
  // The one left is a, which still has its prepared assets.
  expect(all.after.projectCount).toBe(1);
  expect(existsSync(join(projects, 'b/renders/work-2'))).toBe(false);
  expect(existsSync(join(projects, 'b/renders/film.mp4'))).toBe(true);
  expect(await scanZeravurarusCache(join(projects, 'none'))).toMatchObject({ hasCache: false });
});
