/*
 * Snapshots are built for a single project and for an episode, then damaged one field at a time to
 * see which issues validation reports. Validation treats paths as text, so Windows paths can be
 * checked on any system. The last test covers the type guard and the one file name that a
 * composition may have.
 */
import { expect, test } from 'vitest';
import { placeOf, wholeSeries } from '../../../common/project';
import { buildEpisodeSummaries } from '../../../common/series';
import { resolveCompositionFile } from './compositionFile';
import {
  buildWorkspaceSnapshot,
  describeIssues,
  isWorkspaceSnapshot,
  validateWorkspaceSnapshot,
} from './WorkspaceSnapshot';

const episodes = buildEpisodeSummaries(2, 'generic', undefined, 'now');
const build = (inSeries: boolean, episodeId?: string) =>
  buildWorkspaceSnapshot(placeOf({ id: 'film', episodes: inSeries ? episodes : [] }, episodeId), '/p');

test('work goes to the project, or to one episode of a series', () => {
  const single = build(false, 'ep-001');
  expect(single).toMatchObject({ scope: 'single', exportPath: '/p/film/exports/final.mp4' });
  // A project without episodes drops the requested one. The key has to be absent, as a single
  // scope with an episodeId is an issue.
  expect(single).not.toHaveProperty('episodeId');
  const episode = build(true, 'ep-002');
  expect(episode).toMatchObject({
    scope: 'episode',
    seriesRoot: '/p/film',
    compositionPath: '/p/film/episodes/ep-002/index.html',
  });
  expect(() => buildWorkspaceSnapshot(wholeSeries('film'), '/p')).toThrow('episodeId is required');
});

const snapshot = build(false);
// A relative root is reported twice: it is not absolute, and it lies outside seriesRoot. The check
// for escapes stops at its first failure, so the other paths, now outside "film" as well, add
// nothing.
test.each([
  [{}, ''],
  [
    { workspaceRoot: 'film' },
    'workspaceRoot: workspaceRoot must be an absolute path; workspaceRoot: Path escapes workspace: film',
  ],
  [{ exportPath: '/p/film/exports/final.webm' }, 'exportPath: exportPath must resolve to exports/final.mp4'],
  [{ canvasPath: '/p/other/canvas.json' }, 'workspaceRoot: Path escapes workspace: /p/other/canvas.json'],
  [{ schemaVersion: 2 }, 'schemaVersion: Unsupported schema version: 2'],
  [{ scope: 'series' }, 'scope: series scope is not allowed in frozen snapshot'],
  [{ episodeId: 'ep-001' }, 'episodeId: single scope cannot include episodeId'],
  [{ scope: 'episode' }, 'episodeId: episode scope requires episodeId'],
] as const)('a stored snapshot with %j', (change, issues) => {
  expect(describeIssues(validateWorkspaceSnapshot({ ...snapshot, ...(change as object) }))).toBe(issues);
});

test('a snapshot from any system can be read', () => {
  // The doubled backslashes are JSON escapes, and parsing leaves single ones. The file names keep
  // their "/", so the paths mix both separators.
  const text = JSON.stringify(snapshot).replaceAll('"/p/film', String.raw`"C:\\films\\p\\film`);
  const fromWindows = JSON.parse(text);
  expect(fromWindows.canvasPath).toBe(String.raw`C:\films\p\film/canvas.json`);
  expect(describeIssues(validateWorkspaceSnapshot(fromWindows))).toBe('');
  // This resolves to C:/films/p/film2, which begins with the root's text but not with the root and
  // a slash.
  const outside = { ...fromWindows, assetsDir: String.raw`C:\films\p\film\..\film2` };
  expect(validateWorkspaceSnapshot(outside)).toHaveLength(1);
});

test('anything else is no snapshot, and no other page is the composition', () => {
  expect(
    [snapshot, { ...snapshot, schemaVersion: 2 }, { ...snapshot, assetsDir: 1 }, null].map(
      isWorkspaceSnapshot,
    ),
  ).toEqual([true, false, false, false]);
  expect(resolveCompositionFile('/w', ' index.html ').absolutePath).toBe('/w/index.html');
  // Even the absolute path of the right file is refused: apart from spaces around it, only the
  // bare name passes.
  for (const path of ['', '../index.html', 'compositions/b.html', '/w/index.html']) {
    expect(() => resolveCompositionFile('/w', path)).toThrow('Invalid ZeravUrarus composition path');
  }
});
