/*
 * Gathers everything the continuity rules need from a project's files, runs them and stores the
 * report. Cast, playbook, open threads and episode documents are collected in turn, then
 * `reviewContinuity` judges them in memory. Cast files that cannot be used stop the run before
 * anything is written, while an unreadable episode document is passed on as empty and becomes a
 * finding.
 */
import { join } from 'node:path';
import { messageOf } from '../../common/errors';
import type { ProjectRecord } from '../../common/project';
import { type ContinuityReport, completeLocation } from '../../common/series';
import { getGenrePlaybook } from '../../common/series/playbooks';
import { writeJsonAtomic } from '../../platform/files';
import { getProjectDir, readInWorkspace, readJsonRecord, resolveInWorkspace } from '../projects';
import { translateMain } from '../requests';
import { listCharacterRecords, listLocationRecords } from './cast';
import { episodeFolder } from './episodeFolders';
import { type ReviewedEpisode, reviewContinuity } from './reviewContinuity';

/** Reviews a short drama and keeps the findings in its continuity-issues.json, where the agents read them. */
export async function runContinuityReview(
  project: ProjectRecord,
): Promise<Omit<ContinuityReport, 'updatedAt'> & { path: string }> {
  const characters = allOf(await listCharacterRecords(project.id));
  const locations = allOf(await listLocationRecords(project.id));
  // Later steps rely on an id and a list of times, and a record read from disk may lack them
  // despite its type. Checking here lets the message name the location, or its id when it has no
  // name.
  for (const { id, name, timeVariants } of locations) {
    if (typeof id === 'string' && Array.isArray(timeVariants)) continue;
    throw new Error(translateMain('shortDrama.review.noTimes', { name: String(name ?? id) }));
  }
  const playbookId = project.shortDramaProfile?.genrePlaybookId;
  const reviewFocus = playbookId ? getGenrePlaybook(playbookId).review_focus : [];
  const unresolvedThreads = await readUnresolvedThreads(project.id);
  const episodes: ReviewedEpisode[] = [];
  for (const episode of project.episodes ?? []) {
    const folder = episodeFolder(project.id, episode);
    // A missing folder and a failed read both end as '', which the rules report as a missing
    // document; one lost file does not stop the review.
    const text = async (name: string) =>
      (folder && (await readInWorkspace(folder, name).catch(() => undefined))) ?? '';
    episodes.push({
      ...episode,
      script: await text('script.md'),
      storyboard: await text('storyboard.md'),
      prompts: await text('assets-prompts.md'),
    });
  }

  const issues = reviewContinuity({
    characters,
    locations: locations.map(completeLocation),
    episodes,
    unresolvedThreads,
  });
  // The path is the same on each run, so a new report replaces the last one.
  const path = join(getProjectDir(project.id), 'continuity-issues.json');
  const report: ContinuityReport = { issues, reviewFocus, updatedAt: new Date().toISOString() };
  await writeJsonAtomic(path, report);
  // `updatedAt` goes into the file only; the return type leaves it out.
  return { path, issues, reviewFocus };
}

/** A review that passed over a broken file would call the series better than it is. */
function allOf<Member>(cast: PromiseSettledResult<Member>[]): Member[] {
  // The first rejected record throws, with its reason in the message.
  return cast.map((member) => {
    if (member.status === 'fulfilled') return member.value;
    throw new Error(translateMain('shortDrama.review.unreadable', { reason: messageOf(member.reason) }));
  });
}

async function readUnresolvedThreads(projectId: string): Promise<string[]> {
  const bible = await readJsonRecord(resolveInWorkspace(getProjectDir(projectId), 'series-bible.json'));
  const threads = bible?.unresolvedThreads;
  // A bible without such a list simply has no open threads. A list with anything but texts is
  // refused, since the rules call `trim` on each entry.
  if (!Array.isArray(threads)) return [];
  if (threads.some((thread) => typeof thread !== 'string')) {
    throw new Error('series-bible.json: unresolvedThreads may hold texts only');
  }
  return threads;
}
