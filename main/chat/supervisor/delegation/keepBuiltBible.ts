import { tryParseJson } from '../../../../common/json';
import { wholeSeries } from '../../../../common/project';
import { isBuiltBiblePage } from '../../../../common/series';
import { readTextIfThere } from '../../../../platform/files';
import { fileOf } from '../../../projects';
import { keepSeenPage, sha256Of } from '../../../tools';

/** The page that the system has made of a series' data holds nobody's words: its writer replaces it without reading it. */
export async function keepBuiltBible(projectId: string, runId: string): Promise<void> {
  const [page = '', data = ''] = ['series-bible.md', 'series-bible.json'].map(
    (name) => fileOf(wholeSeries(projectId), name).absolutePath,
  );
  const text = await readTextIfThere(page);
  if (!text || !isBuiltBiblePage(text, tryParseJson((await readTextIfThere(data)) ?? ''))) return;
  keepSeenPage({ runId, agent: { agentId: 'viral-writer' } }, page, sha256Of(text));
}
