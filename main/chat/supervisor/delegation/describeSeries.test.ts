/*
 * Checks what describeSeries tells the writer of a series, on a project created in a fresh home.
 * The cases build on one another: each file put on disk stays there for the later expectations, so
 * their order matters.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ProjectRecord } from '../../../../common/project';
import { plainWorkspaceFiles, putFile, readText, useFreshHome } from '../../../../tests/projects';
import { createProject } from '../../../projects';
import { describeSeries } from './describeSeries';

beforeEach(() => void useFreshHome());

test('the writer hears what the user has changed in the page of a series, and in its episodes', async () => {
  const request = { topic: 'Drama', projectType: 'short-drama', episodeCount: 2 } as const;
  const project = await createProject(request, plainWorkspaceFiles);
  const [first, second] = project.episodes!;
  // The new title and logline exist only in this record, so they can reach the text only through
  // the argument.
  const renamed = { ...project, episodes: [{ ...first!, title: '雾港', logline: '她回来了' }, second!] };
  const untouched = await describeSeries(renamed, 'run');
  expect(untouched).toContain('- ep-001《雾港》：她回来了\n- ep-002《');
  expect(untouched).not.toContain('series-bible.md');

  // Only the first path gets a file; the pattern's closing `$` proves that the second is left out.
  const [text, deleted] = ['assets/documents/ep-003-script.md', 'assets/documents/ep-003-storyboard.md'];
  putFile(project.id, text, '她把红伞留在了船上。');
  const adaptationDecision = { textsOfDroppedEpisodes: [text, deleted] };
  const shorter = { ...project, shortDramaProfile: { ...project.shortDramaProfile, adaptationDecision } };
  expect(await describeSeries(shorter as ProjectRecord, 'run')).toMatch(
    /原文.*：assets\/documents\/ep-003-script\.md$/,
  );

  const page = 'series-bible.md';
  putFile(project.id, page, `${readText(project.id, page)}\n结局不要团圆\n`);
  expect(await describeSeries(renamed, 'run')).toMatch(
    /为准.*series-bible\.md 的全文，不必再读.*结局不要团圆/s,
  );
  // Past the length limit the writer is told to read the page instead of getting its text.
  putFile(project.id, page, '长'.repeat(30_000));
  expect(await describeSeries(renamed, 'run')).toMatch(/先读完它。$/);
  expect(await describeSeries({ ...project, seriesMode: 'single' }, 'run')).toBeUndefined();
});
