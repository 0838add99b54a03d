// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../../../common/project';
import { buildEpisodeSummaries } from '../../../common/series';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useProjectStore } from '../../stores';
import { AdaptationOutcome } from './AdaptationOutcome';

// Runs the same question twice against a series of three episodes: once with fewer episodes than
// there are, once with more.
test('nobody agrees to a shorter series without reading which episodes it costs', async () => {
  setUiLanguage('en');
  const episodes = buildEpisodeSummaries(3, 'generic', ['Fog', 'Rain', 'Snow'], 'now');
  const shortDramaProfile = { genrePlaybookId: 'comedy', genre: '喜剧' };
  // The stored genre is Chinese while the page is expected to say Comedy, so a name in the
  // language of the interface has to be found.
  useProjectStore.setState({ activeProject: { id: 'p', episodes, shortDramaProfile } as ProjectRecord });
  const ask = async (episodeCount: number) => {
    const payload = { episodeCount, genrePlaybookId: 'custom', genre: 'Ghosts', cutSummary: 'No flashbacks' };
    const page = await renderForTest(<AdaptationOutcome projectId="p" payload={payload} />);
    const text = page.container.textContent;
    // The text is taken before the page is closed, so each question is read from its own
    // rendering.
    await page.close();
    return text;
  };
  // Going from 3 to 1 keeps Fog and costs the second and third episodes, which must be named with
  // their numbers.
  expect(await ask(1)).toMatch(/3 → 1.*Comedy → Ghosts.*No flashbacks.*deletes.*: 2 Rain, 3 Snow/);
  expect(await ask(4)).not.toContain('deletes');
});
