import { expect, test } from 'vitest';
import { buildEpisodeSummaries } from '../../../common/series';
import { resolveCompositionFile } from './compositionFile';
import { resolveZeravuraruIpcWorkspace, resolveZeravuraruToolContext } from './resolveWorkspace';
import {
  buildWorkspaceSnapshot,
  describeIssues,
  isWorkspaceSnapshot,
  validateWorkspaceSnapshot,
} from './WorkspaceSnapshot';

const place = { projectsDir: '/p', projectId: 'film' };
const series = { episodes: buildEpisodeSummaries(2, 'generic', undefined, 'now') };

test('work goes to the project, or to one episode of a series', () => {
  const single = buildWorkspaceSnapshot({ ...place, episodeId: 'ep-001' });
  expect(single).toMatchObject({ scope: 'single', exportPath: '/p/film/exports/final.mp4' });
  expect(single).not.toHaveProperty('episodeId');
  const episode = buildWorkspaceSnapshot({ ...place, ...series, episodeId: 'ep-002' });
  expect(episode).toMatchObject({
    scope: 'episode',
    seriesRoot: '/p/film',
    compositionPath: '/p/film/episodes/ep-002/index.html',
  });
  expect(() => buildWorkspaceSnapshot({ ...place, ...series })).toThrow('episodeId is required');
  expect(() => buildWorkspaceSnapshot({ ...place, ...series, episodeId: 'ep-9' })).toThrow(
    'invalidEpisodeRoute',
  );

  const project = { ...series, activeEpisodeId: 'ep-002' };
  expect(resolveZeravuraruIpcWorkspace({ ...place, project }).projectDir).toBe('/p/film/episodes/ep-002');
  expect(resolveZeravuraruToolContext({ ...place, project, episodeId: 'ep-001' }).episodeId).toBe('ep-001');
  const empty = { ...place, project: { seriesMode: 'multi' } as const };
  expect(() => resolveZeravuraruIpcWorkspace(empty)).toThrow('episodeId is required for seriesMode=multi');
});

const snapshot = buildWorkspaceSnapshot(place);
test.each([
  [{}, ''],
  [
    { workspaceRoot: 'film' },
    'workspaceRoot: workspaceRoot must be an absolute path; workspaceRoot: Path escapes workspace: film',
  ],
  [{ exportPath: '/p/film/exports/final.webm' }, 'exportPath: exportPath must resolve to exports/final.mp4'],
  [{ canvasPath: '/p/other/canvas.json' }, 'workspaceRoot: Path escapes workspace: /p/other/canvas.json'],
  [{ episodeId: 'ep-001' }, 'episodeId: single scope cannot include episodeId'],
  [{ scope: 'episode' }, 'episodeId: episode scope requires episodeId'],
] as const)('a stored snapshot with %j', (change, issues) => {
  expect(describeIssues(validateWorkspaceSnapshot({ ...snapshot, ...change }))).toBe(issues);
});

test('anything else is no snapshot, and no other page is the composition', () => {
  expect(
    [snapshot, { ...snapshot, schemaVersion: 2 }, { ...snapshot, assetsDir: 1 }, null].map(
      isWorkspaceSnapshot,
    ),
  ).toEqual([true, false, false, false]);
  expect(resolveCompositionFile('/w', ' index.html ').absolutePath).toBe('/w/index.html');
  for (const path of ['', '../index.html', 'compositions/b.html', '/w/index.html']) {
    expect(() => resolveCompositionFile('/w', path)).toThrow('Invalid ZeravUrarus composition path');
  }
});
