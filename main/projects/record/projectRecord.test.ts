/*
 * Checks how a path that a request names becomes an absolute path inside one project or episode,
 * and how project.json becomes the record that readers get. Before each test a fresh home gets the
 * folders p1 and p10, and the tests write links, markers and records into them. Refusals come in
 * two kinds: a plain error for a name that climbs out, and a message for the user where a link or
 * an absent disk is the reason.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { buildEpisodeSummaries } from '../../../common/series';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { getProjectsDir } from '../../folders';
import { assertSafePathSegment, resolveSafePath, resolveScopedSafePath } from './projectPaths';
import {
  readNormalizedProject,
  readProjectById,
  readProjectIfNotDeleted,
  resolveProjectFilePath,
} from './projectRecord';

/**
 * Two episodes, so ep-001 and ep-002 resolve below and ep-003 does not.
 */
const episodes = buildEpisodeSummaries(2, 'generic', undefined, 'now');

let projects: string;
beforeEach(() => {
  useFreshHome();
  projects = getProjectsDir();
  mkdirSync(join(projects, 'p1'), { recursive: true });
  // Its name begins with "p1", so a check that merely compared the beginnings of paths would take
  // p10 for a part of p1.
  mkdirSync(join(projects, 'p10'));
});

test('a path named in any of its forms is the same file of the project', () => {
  const file = join(projects, 'p1', 'script.md');
  // `normalizePath` strips the projects folder, leading slashes and then "p1/", so each form
  // shrinks to the same relative path; the ".." in the last one is harmless because it ends inside
  // p1.
  for (const path of ['script.md', '/script.md', '\\script.md', 'p1/script.md', file, 'a/../script.md']) {
    expect(resolveSafePath('p1', path), path).toBe(file);
  }
  expect(resolveSafePath('p1', '.')).toBe(join(projects, 'p1'));
});

test('a path that leaves the project is refused', () => {
  // By name link/p10/a.md lies in p1; only following the link shows that it ends elsewhere, which
  // is why it gets the message about links.
  symlinkSync(projects, join(projects, 'p1', 'link'));
  expect(() => resolveSafePath('p1', '../other/project.json')).toThrow(
    `Path traversal detected: ../other/project.json → ${join(projects, 'other', 'project.json')}`,
  );
  // The first ends in a neighbour's folder. The second stays in p1 by name, but its null character
  // keeps it from being reported as a link.
  for (const path of ['../p10/a.md', 'a\0b']) {
    expect(() => resolveSafePath('p1', path), path).toThrow('Path traversal detected');
  }
  // Of a link the user is told: its name alone looks right.
  expect(() => resolveSafePath('p1', 'link/p10/a.md')).toThrow('link/p10/a.md 通过链接指向了项目之外');
  // Resolved against the projects folder, "." is that folder itself and "a/../.." its parent,
  // while "/etc" replaces it altogether.
  for (const id of ['.', '..', 'a/../..', '/etc']) {
    expect(() => resolveSafePath(id, 'a'), id).toThrow(`Invalid projectId: ${id}`);
  }
  expect(() => resolveSafePath('  ', 'a')).toThrow('Invalid projectId: empty');
});

test('while the disk with the linked projects folder is away, that is what the user is told', () => {
  rmSync(projects, { recursive: true });
  // The link's target does not exist, so `existsSync` is false for the projects folder and the
  // message names that folder, not p1 within it.
  symlinkSync(join(projects, '../disk/projects'), projects);
  for (const path of ['script.md', 'assets/images']) {
    expect(() => resolveSafePath('p1', path)).toThrow(`项目目录 ${projects} 现在无法使用`);
  }
});

// The question mark fails the test for characters; "con.md" and "the end." pass it and fail
// because `fitForWindows` would change them.
test.each([
  ['第1集 开场.md', true, true],
  ['Why?.md', true, false],
  ['con.md', true, false],
  ['the end.', true, false],
  ['a\\b', false, false],
  ['..', false, false],
])('a file may be called "%s": %s, on Windows %s', (name, ...expected) => {
  // The platform is passed in, so both sets of rules are checked on whichever system runs the
  // test.
  const isPossible = (platform: NodeJS.Platform) => {
    try {
      return assertSafePathSegment(name, 'file name', platform) === name;
    } catch {
      return false;
    }
  };
  expect([isPossible('linux'), isPossible('win32')]).toEqual(expected);
});

test("an episode's paths stay in its folder, but may name the series' files absolutely", () => {
  const scope = { episodes, episodeId: 'ep-002' };
  const root = join(projects, 'p1', 'episodes', 'ep-002');
  expect(resolveScopedSafePath('p1', 'script.md', scope)).toBe(join(root, 'script.md'));
  const bible = join(projects, 'p1', 'series-bible.json');
  expect(resolveScopedSafePath('p1', bible, scope)).toBe(bible);
  // This would end inside the episode as b.md, yet a relative path with ".." is refused wherever
  // it leads.
  expect(() => resolveScopedSafePath('p1', 'a/../b.md', scope)).toThrow('Path traversal detected: a/../b.md');
  expect(() => resolveScopedSafePath('p1', join(projects, 'p10', 'a'), scope)).toThrow('Path traversal');
  // The episode is looked up before the path is resolved, so an unknown one fails even with a
  // harmless path.
  expect(() => resolveScopedSafePath('p1', 'a', { ...scope, episodeId: 'ep-003' })).toThrow(
    'invalidEpisodeRoute',
  );
  // A project that is no series has no episode folders.
  expect(resolveScopedSafePath('p1', 'a', { episodeId: 'ep-001' })).toBe(join(projects, 'p1', 'a'));
});

test('a record reads in normal form and keeps fields it does not know', async () => {
  const fields = { episodes, activeEpisodeId: 'ep-9', publishPlatform: ['douyin', 'douyin', ''], own: 1 };
  // No episode is called ep-9, so the reader drops the field; `toStrictEqual` would also notice a
  // key left behind as undefined.
  const { activeEpisodeId: _, ...rest } = await makeProject(fields);
  expect(await readNormalizedProject('p1')).toStrictEqual({
    ...rest,
    seriesMode: 'multi',
    publishPlatform: ['douyin'],
  });
  expect(await resolveProjectFilePath('p1', 'a.md', 'ep-001')).toBe(
    join(projects, 'p1/episodes/ep-001/a.md'),
  );

  writeFileSync(join(projects, 'p1', '.deleted'), '');
  // project.json is still whole here: the marker alone makes the answer null.
  expect(await readProjectIfNotDeleted('p1')).toBeNull();
  // Cut off in the middle, the same file gives null from one reader and an error from the other.
  writeFileSync(join(projects, 'p1', 'project.json'), '{"id": ');
  expect(await readProjectById('p1')).toBeNull();
  await expect(readNormalizedProject('p1')).rejects.toThrow('JSON');
});

test('a window finds a text where it expects one, and nothing that was stored is lost', async () => {
  // Numbers, lists and objects come back as their JSON text, the null `aspectRatio` is left out,
  // and the unknown `own` stays a list.
  const type = { projectType: { kind: 'tvc' }, updatedAt: 2027 };
  const stored = { id: 'p1', topic: 2049, description: ['a', 'b'], aspectRatio: null, own: [1], ...type };
  putFile('p1', 'project.json', JSON.stringify(stored));
  expect(await readNormalizedProject('p1')).toEqual({
    id: 'p1',
    topic: '2049',
    description: '["a","b"]',
    projectType: '{"kind":"tvc"}',
    updatedAt: '2027',
    seriesMode: 'single',
    own: [1],
  });
  putFile('p1', 'project.json', '{"id":"p1"}');
  expect(await readNormalizedProject('p1')).toMatchObject({ topic: 'p1' });
  // Episodes must be a list; an object in their place means there is no project to read.
  putFile('p1', 'project.json', '{"id":"p1","episodes":{"ep-001":{}}}');
  expect(await readProjectById('p1')).toBeNull();
});
