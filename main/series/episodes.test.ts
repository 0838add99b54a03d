/*
 * Drives adding, renaming and progress through the registered handlers, and calls
 * changeEpisodeFolders directly where the save has to fail or never end. Each test starts in a
 * fresh home, makes its own drama, and then compares the answers, the stored record and the
 * folders on disk. The handlers and spies are set up once and serve all the tests.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { buildEpisodeSummary } from '../../common/series';
import { renameWhenFree } from '../../platform/files';
import { ask, dataOf } from '../../tests/askAsWindow';
import { plainWorkspaceFiles as files, useFreshHome } from '../../tests/projects';
import {
  createProject,
  getProjectDir,
  patchVisualSpec,
  readProjectById,
  writeProjectJson,
} from '../projects';
import { changeEpisodeFolders, whenEpisodesAreDropped } from './episodeFolders';
import { filesOf, makeShortDrama } from './fixtures';
import { registerSeriesHandlers } from './registerSeriesHandlers';

// With `spy` the real functions still run, so files are truly moved, while a single call can be
// made to fail.
vi.mock('../../platform/files', { spy: true });
vi.spyOn(console, 'error').mockReturnValue();
registerSeriesHandlers({ files });
beforeEach(() => void useFreshHome());

/**
 * Names with a leading dot are listed too, so a staging or removed folder that stays behind breaks
 * the comparisons below.
 */
const episodeFolders = (projectId: string) => readdirSync(join(getProjectDir(projectId), 'episodes')).sort();

test('two episodes added at once both stay, each with its workspace', async () => {
  const { id } = await makeShortDrama(2);
  const add = (title: string, logline?: string) =>
    dataOf(ask('series:addEpisode', { projectId: id, title, logline }));
  // Neither waits for the other here. The project's lock makes the second read the record that the
  // first has stored, so it gets number 4 and not 3 again.
  const added = await Promise.all([add(' Third ', ' a twist '), add('Fourth', '  ')]);
  // Titles and loglines are trimmed, and a logline of blanks is left out altogether.
  expect(added.map(({ episode }) => [episode.id, episode.title, episode.logline])).toEqual([
    ['ep-003', 'Third', 'a twist'],
    ['ep-004', 'Fourth', undefined],
  ]);
  const project = await readProjectById(id);
  // The later answer has to equal what is on disk, which holds only if the first episode was not
  // overwritten.
  expect(project).toEqual(added[1]!.project);
  expect(project).toMatchObject({ activeEpisodeId: 'ep-004', shortDramaProfile: { episodeCount: 4 } });
  expect(episodeFolders(id)).toEqual(['ep-001', 'ep-002', 'ep-003', 'ep-004']);
  expect(filesOf(id).read('episodes/ep-003/storyboard.md')).toBe('# Storyboard — Third\n\n');
});

test('a new episode has the frame that the drama has now', async () => {
  const { id } = await makeShortDrama(1);
  // Changed after ep-001 was made: its workspace keeps 9:16, and only the one made afterwards gets
  // 1:1.
  await patchVisualSpec(id, { aspectRatio: '1:1' }, { source: 'user' });
  await dataOf(ask('series:addEpisode', { projectId: id, title: 'Square' }));
  const frames = ['ep-001', 'ep-002'].map((episode) => filesOf(id).read(`episodes/${episode}/index.html`));
  expect(frames).toEqual(['9:16', '1:1']);
});

test('a list with gaps goes on after its highest number', async () => {
  const project = await makeShortDrama(3);
  // Numbers 1, 2, 3 become 5, 6, 7. Counting the list would give 4 for the next one; going on from
  // the highest gives 8.
  project.episodes = project.episodes!.map((episode) => ({
    ...episode,
    episodeNumber: episode.episodeNumber + 4,
  }));
  await writeProjectJson(project);
  const { episode } = await dataOf(ask('series:addEpisode', { projectId: project.id, title: 'Next' }));
  expect(episode.id).toBe('ep-008');
});

test('what cannot be added or renamed leaves the project as it was', async () => {
  const { id } = await makeShortDrama(24);
  const single = await createProject({ topic: 'One' }, files);
  // The second request meets a full list as well, yet is refused for its title, since that is
  // checked before the count.
  const refusals = [
    ask('series:addEpisode', { projectId: id, title: 'Too many' }),
    ask('series:addEpisode', { projectId: id, title: ' ' }),
    ask('series:addEpisode', { projectId: single.id, title: 'x' }),
    ask('series:renameEpisode', { projectId: id, episodeId: 'ep-001', title: ' ' }),
    ask('series:renameEpisode', { projectId: id, episodeId: 'ep-099', title: 'x' }),
  ];
  expect((await Promise.all(refusals)).map((answer) => !answer.success && answer.error)).toEqual([
    'episodeLimitReached',
    'titleRequired',
    'notSeriesProject',
    'titleRequired',
    'episodeNotFound',
  ]);
  expect(episodeFolders(id)).toHaveLength(24);
});

test('what lies in the place of a new episode gets another name, and its own back when there is no episode', async () => {
  const project = await makeShortDrama(1);
  const drama = filesOf(project.id);
  // A folder that no record lists and that bears no mark, so clearing leftovers must not delete
  // it.
  drama.write('episodes/ep-002/assets/images/late.png', 'paid');
  const added = [buildEpisodeSummary(2, 'generic', 'Second', project.createdAt)];
  // Called directly so that the save can fail when the new workspace is already in place. By then
  // the old folder is called "ep-002 (2)", and the rollback has to delete the new one before it
  // can move this one back.
  const change = changeEpisodeFolders(project, { added }, { now: project.createdAt, files }, async () => {
    throw new Error('The disk is full');
  });
  await expect(change).rejects.toThrow('full');
  expect(drama.read('episodes/ep-002/assets/images/late.png')).toBe('paid');

  // The same once more with a save that succeeds: now the old folder keeps its other name.
  await dataOf(ask('series:addEpisode', { projectId: project.id, title: 'Second' }));
  expect(episodeFolders(project.id)).toEqual(['ep-001', 'ep-002', 'ep-002 (2)']);
  expect(drama.read('episodes/ep-002 (2)/assets/images/late.png')).toBe('paid');
  expect(drama.read('episodes/ep-002/script.md')).toBe('# Second\n\n');
});

test('a folder in the place of a new episode gives way also where the system moves none that is watched', async () => {
  const { id } = await makeShortDrama(1);
  const drama = filesOf(id);
  drama.write('episodes/ep-002/assets/images/late.png', 'paid');
  // One call fails, with the code at which moveFolder copies and deletes instead of renaming;
  // later calls run as usual.
  vi.mocked(renameWhenFree).mockRejectedValueOnce(Object.assign(new Error('in use'), { code: 'EBUSY' }));
  await dataOf(ask('series:addEpisode', { projectId: id, title: 'Second' }));
  expect(episodeFolders(id)).toEqual(['ep-001', 'ep-002', 'ep-002 (2)']);
  expect(drama.read('episodes/ep-002 (2)/assets/images/late.png')).toBe('paid');
  expect(drama.read('episodes/ep-002/script.md')).toBe('# Second\n\n');
});

test('work for dropped episodes ends once their list is stored, and nobody waits for it', async () => {
  const project = await makeShortDrama(3);
  const ends: unknown[][] = [];
  whenEpisodesAreDropped((...gone) => void ends.push(gone));
  const drop = (save: () => Promise<void>) =>
    changeEpisodeFolders(
      project,
      { added: [], dropped: project.episodes!.slice(1) },
      { now: project.createdAt, files },
      save,
    );
  // A failed save keeps the episodes, so their work must go on: the list of ends has to be still
  // empty when the next drop saves.
  await expect(drop(() => Promise.reject(new Error('The disk is full')))).rejects.toThrow('full');
  // The check runs inside the save, which proves that nothing is ended before the list is stored.
  await drop(async () => expect(ends).toEqual([]));
  expect(ends).toEqual([[project.id, ['ep-002', 'ep-003']]]);
});

// Killed before the save, the record still lists four, so the next is number 5 and takes the place
// of the marked "Lost" folder. Killed after it, two are listed: the marked folders 3, 4 and 5 go,
// and the next is number 3.
test.each([
  ['before', 5],
  ['after', 3],
])('what a program killed %s it saved the record leaves is in nobody’s way', async (moment, count) => {
  const project = await makeShortDrama(4);
  const [one, two, ...dropped] = project.episodes!;
  const added = [buildEpisodeSummary(5, 'generic', 'Lost', project.createdAt)];
  // A save that never settles stands for the kill: neither the rollback nor the cleaning up after
  // it runs. As this call takes no project lock itself, the request below is not held up.
  await new Promise<void>((killed) => {
    void changeEpisodeFolders(project, { added, dropped }, { now: project.createdAt, files }, async () => {
      if (moment === 'after') await writeProjectJson({ ...project, episodes: [one!, two!] });
      killed();
      await new Promise(() => {});
    });
  });
  const { episode } = await dataOf(ask('series:addEpisode', { projectId: project.id, title: 'Next' }));
  expect(episode.episodeNumber).toBe(count);
  expect(episodeFolders(project.id)).toHaveLength(count);
  // Tells the new workspace from a leftover with the same folder name, whose script would bear
  // another title.
  expect(filesOf(project.id).read(`${episode.workspacePath}/script.md`)).toBe('# Next\n\n');
});

test('a new title reaches the workspace, whose other fields stay', async () => {
  const { id } = await makeShortDrama(2);
  const drama = filesOf(id);
  // `mood` stands for a field that renaming does not know and has to carry over.
  drama.write('episodes/ep-001/episode.json', { id: 'ep-001', title: 'EP01', mood: 'dark' });
  // Cannot be parsed, so the record is built anew, which is where the empty `pipeline` comes from.
  drama.write('episodes/ep-002/episode.json', '{ broken');
  for (const episodeId of ['ep-001', 'ep-002']) {
    const renamed = await dataOf(ask('series:renameEpisode', { projectId: id, episodeId, title: ' New ' }));
    expect(renamed.episode.title).toBe('New');
  }
  expect(drama.readJson('episodes/ep-001/episode.json')).toMatchObject({ title: 'New', mood: 'dark' });
  expect(drama.readJson('episodes/ep-002/episode.json')).toMatchObject({ title: 'New', pipeline: [] });
  expect((await readProjectById(id))?.episodes?.map(({ title }) => title)).toEqual(['New', 'New']);
});

test('progress counts the plan files of each episode that pass their check', async () => {
  const { id } = await makeShortDrama(2);
  const drama = filesOf(id);
  // Repeated forty times to be long enough for the script's check.
  drama.write(
    'episodes/ep-002/script.md',
    `# 第2集\n\n△ 雨夜，门开了。\n${'林晨：你终于来了。\n'.repeat(40)}`,
  );
  const { episodes } = await dataOf(ask('series:getEpisodeProgress', { projectId: id }));
  expect(episodes['ep-001']).toMatchObject({ completed: 0, total: 4 });
  expect(episodes['ep-002']).toMatchObject({
    completed: 1,
    files: { 'script.md': true, 'canvas.json': false },
  });
  // The new text changes the file's size and so its state, and the verdict remembered from the
  // first request must not be used again.
  drama.write('episodes/ep-002/script.md', 'too short');
  const changed = await dataOf(ask('series:getEpisodeProgress', { projectId: id }));
  expect(changed.episodes['ep-002']?.completed).toBe(0);
});
