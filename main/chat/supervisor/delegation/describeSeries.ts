import { existsSync } from 'node:fs';
import { tryParseJson } from '../../../../common/json';
import { type ProjectRecord, wholeSeries } from '../../../../common/project';
import { isBuiltBiblePage, isSeriesWorkspace } from '../../../../common/series';
import { readTextIfThere } from '../../../../platform/files';
import { fileOf } from '../../../projects';
import { keepSeenPage, sha256Of } from '../../../tools';
import { attachFile, LONGEST_TEXT } from './texts';

const PAGE = 'series-bible.md';
const DATA = 'series-bible.json';

/**
 * For the writer of a series: what the user has changed in its page, or in the sidebar, reaches the data that agents read
 * by no other way.
 */
export async function describeSeries(project: ProjectRecord, runId: string): Promise<string | undefined> {
  const { id, episodes = [] } = project;
  if (!isSeriesWorkspace(project)) return undefined;
  const list = episodes.map(
    ({ id, title, logline }) => `- ${id}《${title}》${logline ? `：${logline}` : ''}`,
  );
  const title = `分集和全剧设定以下面的为准，${DATA} 与它们不同时也是：`;
  return [title, ...list, describeDroppedTexts(project), await describePage(id, runId)]
    .filter(Boolean)
    .join('\n');
}

/** As long as the user keeps them. */
function describeDroppedTexts({ id, shortDramaProfile }: ProjectRecord): string | undefined {
  const { textsOfDroppedEpisodes = [] } = shortDramaProfile?.adaptationDecision ?? {};
  const texts = textsOfDroppedEpisodes.filter((path) =>
    existsSync(fileOf(wholeSeries(id), path).absolutePath),
  );
  return texts.length > 0 ? `减集前末尾几集的原文，新的分集要用到时先读：${texts.join('、')}` : undefined;
}

/** Nothing while the page only says what the data say. Its writer may replace it unread: nobody's words are in it. */
async function describePage(projectId: string, runId: string): Promise<string | undefined> {
  const pathOf = (name: string) => fileOf(wholeSeries(projectId), name).absolutePath;
  const page = pathOf(PAGE);
  const text = await readTextIfThere(page);
  if (!text?.trim()) return undefined;
  const isBuilt = isBuiltBiblePage(text, tryParseJson((await readTextIfThere(pathOf(DATA))) ?? ''));
  // A long one must be read first.
  if (isBuilt || text.length <= LONGEST_TEXT) {
    keepSeenPage({ runId, agent: { agentId: 'viral-writer' } }, page, sha256Of(text));
  }
  return isBuilt ? undefined : attachFile(PAGE, text);
}
