import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isPlainObject } from '../../common/json';
import type { ProjectRecord } from '../../common/project';
import type { ContinuityReport, SeriesLocation } from '../../common/series';
import { getGenrePlaybook } from '../../common/series/playbooks';
import { writeJsonAtomic } from '../../platform/files';
import { getProjectDir } from '../projects';
import { readCastRecords, toCharacter } from './cast';
import { episodeFolder } from './episodeFolders';
import { type ReviewedEpisode, reviewContinuity } from './reviewContinuity';

/** Reviews a short drama and keeps the findings in its continuity-issues.json, where the agents read them. */
export async function runContinuityReview(
  project: ProjectRecord,
): Promise<Omit<ContinuityReport, 'updatedAt'> & { path: string }> {
  const characters = (await readWholeCast(project.id, 'characters')).map(toCharacter);
  const locations = (await readWholeCast(project.id, 'locations')).map(toLocation);
  const playbookId = project.shortDramaProfile?.genrePlaybookId;
  const reviewFocus = playbookId ? getGenrePlaybook(playbookId).review_focus : [];
  const unresolvedThreads = await readUnresolvedThreads(project.id);
  const episodes: ReviewedEpisode[] = [];
  for (const episode of project.episodes ?? []) {
    const folder = episodeFolder(project.id, episode);
    const text = async (name: string) => (folder ? readFile(join(folder, name), 'utf8').catch(() => '') : '');
    episodes.push({
      ...episode,
      script: await text('script.md'),
      storyboard: await text('storyboard.md'),
      prompts: await text('assets-prompts.md'),
    });
  }

  const issues = reviewContinuity({ characters, locations, episodes, unresolvedThreads });
  const path = join(getProjectDir(project.id), 'continuity-issues.json');
  const report: ContinuityReport = { issues, reviewFocus, updatedAt: new Date().toISOString() };
  await writeJsonAtomic(path, report);
  return { path, issues, reviewFocus };
}

/** A review that passed over a broken file would call the series better than it is. */
async function readWholeCast(projectId: string, kind: 'characters' | 'locations') {
  const records = await readCastRecords(projectId, kind);
  return records.map((record) => {
    if (record.status === 'rejected') throw record.reason;
    return record.value;
  });
}

function toLocation(record: Record<string, unknown>): SeriesLocation {
  if (typeof record.id !== 'string' || !Array.isArray(record.timeVariants)) {
    throw new Error(`Location ${record.id ?? record.name} needs an id and a list of timeVariants`);
  }
  return record as unknown as SeriesLocation;
}

async function readUnresolvedThreads(projectId: string): Promise<string[]> {
  const bible: unknown = await readFile(join(getProjectDir(projectId), 'series-bible.json'), 'utf8')
    .then(JSON.parse)
    .catch(() => undefined);
  const threads = isPlainObject(bible) ? bible.unresolvedThreads : undefined;
  if (!Array.isArray(threads)) return [];
  if (threads.some((thread) => typeof thread !== 'string')) {
    throw new Error('series-bible.json: unresolvedThreads may hold texts only');
  }
  return threads;
}
