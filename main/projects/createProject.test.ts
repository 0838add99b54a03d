/*
 * Runs project creation for real on a disk folder of its own for each test, then compares the
 * returned record with the files that were written. The tests go through `create`, which lays the
 * request over a minimal one and passes plain workspace files; only the tests of topic.md and
 * slugs call the builders directly. The main language is state shared by all tests here, so a test
 * that switches it to English has to put Chinese back, because later ones expect Chinese titles.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { makeBrief } from '../../common/breakdown/fixtures';
import type { CreateProjectRequest } from '../../common/createProject';
import { parseStageDocument } from '../../common/pipeline';
import { plainWorkspaceFiles, readText, useFreshHome } from '../../tests/projects';
import { getProjectsDir } from '../folders';
import { setMainLanguage } from '../requests';
import { createProject, getProjectDir, readProjectById, readVisualSpec } from '.';
import { buildNewProjectRecord, buildTopicMarkdown, slugifyProjectName } from './newProject';

const create = (request: Partial<CreateProjectRequest>) =>
  createProject({ topic: 'Tea', ...request }, plainWorkspaceFiles);
/**
 * Sorted, since the order in which a folder is listed is not guaranteed; `path` is relative to the
 * project's folder.
 */
const entriesOf = (projectId: string, path = '.') => readdirSync(join(getProjectDir(projectId), path)).sort();

let home: string;
beforeEach(() => {
  home = useFreshHome();
  // A creation that fails before it makes a folder leaves nothing to create this one, and the test
  // of failures lists it.
  mkdirSync(getProjectsDir(), { recursive: true });
});

test('a single project is complete and reads back', async () => {
  const project = await create({
    projectType: 'tvc',
    aspectRatio: '9:16',
    tvcAspectRatio: '1:1',
    tvcTone: 'playful',
  });
  // No slug was asked for, so it comes from the topic: "Tea" gives "tea". Of the two aspect ratios
  // in the request, the one for a TVC counts.
  expect(project).toMatchObject({
    visualSpecAspectRatio: '1:1',
    seriesMode: 'single',
    status: 'idle',
    slug: 'tea',
  });
  // What the caller gets must equal what a later read finds. `toEqual` passes over keys that are
  // undefined, which JSON drops.
  expect(await readProjectById(project.id)).toEqual(project);
  expect(entriesOf(project.id)).toEqual(
    [
      'assets',
      'exports',
      'fonts',
      'index.html',
      'project.json',
      'temp',
      'topic.md',
      'visual-spec.json',
    ].sort(),
  );
  // The plain composition holds only its aspect ratio, which shows that the ratio of the visual
  // spec reached it.
  expect(readText(project.id, 'index.html')).toBe('1:1');
  expect(await readVisualSpec(project.id)).toMatchObject({
    source: 'wizard',
    promptAnchor: expect.stringMatching(/^Playful/),
  });
});

test('a short drama has its cast, its bible, its source text and twelve workspaces', async () => {
  // Three code points but four UTF-16 units, so the `charCount` of 3 expected below tells the two
  // ways of counting apart.
  const novel = { kind: 'novel', fileName: 'a.txt', content: '从前😀' } as const;
  const project = await create({
    projectType: 'short-drama',
    sourceMaterial: novel,
    shortDramaLogline: ' L ',
  });
  expect(project).toMatchObject({
    activeEpisodeId: 'ep-001',
    aspectRatio: '9:16',
    visualSpecAspectRatio: '9:16',
  });
  // Apart from the logline and the source text, these are defaults, as the request names no genre,
  // length or platform. The logline keeps its blanks here, while the bible below has it trimmed.
  expect(project.shortDramaProfile).toEqual({
    episodeCount: 12,
    episodeDurationSec: 90,
    platform: 'douyin',
    genre: '都市情感',
    genrePlaybookId: 'urban-romance',
    logline: ' L ',
    sourceMaterial: { kind: 'novel', fileName: 'a.txt', relativePath: 'source-material.txt', charCount: 3 },
  });
  expect(readText(project.id, 'source-material.txt')).toBe('从前😀');
  expect(readText(project.id, 'series-bible.md')).toContain('**Logline:** L\n');
  expect(entriesOf(project.id, 'characters')).toEqual(['char-narrator.json']);
  // In a series each episode has its own composition, so the root gets none.
  expect(existsSync(join(getProjectDir(project.id), 'index.html'))).toBe(false);
  expect(entriesOf(project.id, 'episodes')).toHaveLength(12);
  // The last of the twelve, so the loop over the episodes ran to its end.
  expect(entriesOf(project.id, 'episodes/ep-012')).toEqual([
    'assets',
    'assets-prompts.md',
    'canvas.json',
    'episode.json',
    'exports',
    'fonts',
    'index.html',
    'script.md',
    'storyboard.md',
  ]);
  expect(readText(project.id, 'episodes/ep-012/storyboard.md')).toBe('# Storyboard — EP12\n\n');
});

test('what a series begins with is named in the language of its maker', async () => {
  setMainLanguage('en');
  // The language is restored even when an expectation fails, or the tests after this one would
  // fail with it.
  try {
    const series = await create({ seriesMode: 'multi', topic: 'Tides' });
    expect(series.episodes?.[0]?.title).toBe('Episode 01');
    const namesOf = async (topic: string) => {
      const { id } = await create({ projectType: 'short-drama', topic });
      return JSON.parse(readText(id, 'characters/char-narrator.json')).name;
    };
    // The narrator is named in the language of the topic, not in the one that is set: "灯塔" gives
    // "旁白" although English is on.
    expect([await namesOf('Lighthouse'), await namesOf('灯塔')]).toEqual(['Narrator', '旁白']);
  } finally {
    setMainLanguage('zh');
  }
});

test('another series has no bible', async () => {
  const project = await create({ seriesMode: 'multi' });
  expect(project.episodes?.map(({ title }) => title)).toEqual(['第01集', '第02集', '第03集']);
  expect(entriesOf(project.id)).not.toContain('series-bible.json');
  setMainLanguage('en');
  // One title for three episodes: the others fall back to the default, counted by their own place,
  // so the second is "Episode 02".
  const english = await create({ seriesMode: 'multi', episodeTitles: ['Fog'] });
  setMainLanguage('zh');
  expect(english.episodes?.map(({ title }) => title)).toEqual(['Fog', 'Episode 02', 'Episode 03']);
});

/**
 * The request for the replication gives no ratio of its own, so the 3:4 expected below can only
 * come from here.
 */
const brief = makeBrief({ constraints: { targetDurationSec: 10, aspectRatio: '3:4' } });
const replica = {
  projectType: 'viral-replicate',
  vudeziBrief: brief,
  vudeziReportMarkdown: '\n# R\n\n',
} as const;

test('a replication takes over the breakdown', async () => {
  const video = join(home, 'clip.mov');
  writeFileSync(video, 'film');
  const project = await create({ ...replica, referenceVideoPath: video });
  expect(project.visualSpecAspectRatio).toBe('3:4');
  // The blank lines around the report are cut and a single line end is put back.
  expect(readText(project.id, 'vudezi-report.md')).toBe('# R\n');
  expect(JSON.parse(readText(project.id, 'vudezi-brief.json'))).toEqual(brief);
  // The copy has a fixed name whatever the source was called: clip.mov becomes reference.mp4, its
  // bytes unchanged.
  expect(readText(project.id, 'assets/videos/reference.mp4')).toBe('film');
});

// Each name is a part of the expected error message. The last case gets furthest: the brief and
// the report are already written when copying the missing video fails, so it depends on the
// cleanup.
test.each<[string, Partial<CreateProjectRequest>]>([
  ['invalidEpisodeCount', { seriesMode: 'multi', episodeCount: 25 }],
  ['SHORT_DRAMA_CUSTOM_GENRE_REQUIRED', { projectType: 'short-drama', shortDramaGenrePlaybookId: 'custom' }],
  ['Unknown genre playbook: western', { projectType: 'short-drama', shortDramaGenrePlaybookId: 'western' }],
  ['vudeziBrief is required', { ...replica, vudeziBrief: undefined }],
  ['vudeziReportMarkdown is required', { ...replica, vudeziReportMarkdown: '  ' }],
  ['ENOENT', { ...replica, referenceVideoPath: '/gone.mp4' }],
])('a creation that fails with %s leaves nothing behind', async (message, request) => {
  await expect(create(request)).rejects.toThrow(message);
  expect(readdirSync(getProjectsDir())).toEqual([]);
});

test('topic.md keeps whatever the brief says', () => {
  // The slogan holds a line break followed by what looks like another field, and other values hold
  // quotes, to see whether they can break out of the front matter.
  const request: CreateProjectRequest = {
    topic: 'Tea: a story',
    description: ' For all ',
    projectType: 'tvc',
    aspectRatio: '9:16',
    publishPlatform: ['douyin', 'xiaohongshu'],
    tvcCompliance: ['no "best", ever'],
    tvcSlogan: 'one\nstatus: failed',
    tvcAudience: '"Z"',
  };
  const text = buildTopicMarkdown(request, '2026-01-01T00:00:00.000Z');
  // In this template `\\n` stands for a backslash and an n, so the slogan stays on one line of the
  // file.
  expect(text).toBe(`---
stage: topic
status: ready
source: generated
updatedAt: "2026-01-01T00:00:00.000Z"
generatedAt: "2026-01-01T00:00:00.000Z"
projectType: tvc
publishPlatform: ["douyin", "xiaohongshu"]
tvcSlogan: "one\\nstatus: failed"
tvcAudience: "\\"Z\\""
tvcCompliance: ["no \\"best\\", ever"]
---

# Tea: a story
For all
`);
  // Read back, the status is still "ready": the "status: failed" inside the slogan did not become
  // a field.
  expect(parseStageDocument(text).frontmatter.status).toBe('ready');
  // A body that is given takes the place of the heading and the description, and is trimmed.
  expect(buildTopicMarkdown({ ...request, topicMarkdownBody: ' Body ' }, 'now')).toMatch(/---\n\nBody\n$/);
});

test('slugs', () => {
  expect(slugifyProjectName(' My Trip—2025! ')).toBe('my-trip-2025');
  // No letter of this name can stay in a slug, so the number passed along makes one.
  expect(slugifyProjectName('春日短片', 7)).toBe('project-7');
  const request = { topic: 'a', projectType: 'short-drama', seriesMode: 'single' } as const;
  const { project } = buildNewProjectRecord({ id: 'i', slug: 's', now: 'n', request });
  // "single" that is asked for outright wins over the twelve episodes a short drama has by
  // default.
  expect(project.shortDramaProfile?.episodeCount).toBe(0);
});
