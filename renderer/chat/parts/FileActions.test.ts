// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { type ProjectRecord, placeAtWork } from '../../../common/project';
import { buildEpisodeSummaries } from '../../../common/series';
import { installTestBridge } from '../../installTestBridge';
import { openResultFile } from './FileActions';

// Each row holds the path as the agent names it, then the episode and the path that the last call
// must carry; undefined stands for a file of the project itself.
test.each([
  ['index.html', 'ep-002', 'index.html'],
  ['episodes/ep-001/index.html', 'ep-001', 'index.html'],
  ['assets/anchors/characters/mei.png', undefined, 'assets/anchors/characters/mei.png'],
])('in a series an agent’s %s is shown where it lies', async (named, episodeId, path) => {
  // Only an index.html within an episode exists here, so the picture of the third row fails the
  // check and has to fall back to the project.
  const bridge = installTestBridge({
    'file:exists': (file) =>
      ipcOk({ exists: file.path === 'index.html' && !!file.projectId && file.episodeId !== undefined }),
    'file:open': ipcOk({ path: '', content: '' }),
  });
  const episodes = buildEpisodeSummaries(2, 'generic', undefined, 'now');
  const series = { id: 'p', activeEpisodeId: 'ep-002', episodes } as ProjectRecord;
  expect(await openResultFile(placeAtWork(series), named, () => undefined)).toBe(true);
  // toEqual treats an undefined episodeId like an absent one.
  expect(bridge.asked.at(-1)).toEqual(['file:open', { projectId: 'p', episodeId, path, reveal: true }]);
});
