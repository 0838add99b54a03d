/*
 * Runs the sound library from end to end: search, paging, sync with the hosted catalog, import
 * into a project, and placing sounds in canvas nodes through requests and agent tools. The tests
 * share one in-memory database, filled once from local doubles, so those that replace its sounds
 * put them back. Order matters: the agent test uses the project that the generation test makes,
 * and the last test leaves an empty library in place of the filled one.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ipc } from '../../platform/desktop';
import { ask, makeWindow } from '../../tests/askAsWindow';
import { callTool } from '../../tests/callTool';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { makeProject, putFile, readText } from '../../tests/projects';
import { registerGenerationTasks } from '../generation';
import { openMemoryDatabase } from '../memory';
import { getProjectDir } from '../projects';
import { taskQueueService } from '../tasks';
import { createApplyCatalogSfxTool, createSearchSfxTool } from '../tools';
import { initializeSfxCatalogService, registerSfxHandlers, type SfxCatalogService } from '.';

let doubles: Doubles;
let sounds: SfxCatalogService;
let stop: () => void;
const heard: unknown[] = [];
const database = openMemoryDatabase(':memory:');

beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  sounds = initializeSfxCatalogService(database);
  // Later counts build on these 40 sounds.
  expect(await sounds.syncFromSupabase()).toBe(40);
  registerGenerationTasks();
  registerSfxHandlers();
  stop = await taskQueueService.init(database);
  // Only patches to sound nodes are collected, so other messages to the window cannot disturb the
  // comparison with `heard`.
  ipc.connect(
    makeWindow((channel, payload) => void (channel === 'canvas:onAiSfxPatched' && heard.push(payload))),
  );
});
afterAll(async () => {
  stop();
  await doubles.stop();
});

// Each row is a prompt and the name of its best match. With 40 sounds a word that none has weighs
// ln(140/1) = 4.94, and one that a single sound has ln(140/2) = 4.25, so covering only the second
// scores below a half. "雨" is a single character and is looked for inside the texts instead. "的音效"
// leaves no word at all, and "OR" is quoted, so it is searched as a word and not read as an
// operator.
test.each([
  ['rain', '雨声'],
  ['heavy rain on a tin roof', '雨声'],
  ['the sound of a door slamming', '关门'],
  ['barking dogs', '狗叫'],
  ['footsteps in snow', '雪地脚步声'],
  ['police siren in the distance', '警笛'],
  ['someone is typing', '键盘打字'],
  ['whoosh', '嗖'],
  ['关门的声音', '关门'],
  ['敲门声', '敲门'],
  ['雨', '雨声'],
  ['狗在叫', '狗叫'],
  ['玻璃碎了', '玻璃破碎'],
  ['婴儿在哭', '婴儿哭声'],
  // One word of several is not what was asked for.
  ['a fox in the snow', undefined],
  ['雪地里的狐狸', undefined],
  ['car crash', undefined],
  ['spaceship landing', undefined],
  ['的音效', undefined],
  ['"?!" OR', undefined],
])('"%s" finds %s', (prompt, name) => {
  expect(sounds.findBestMatch({ prompt })?.entry.name).toBe(name);
  // The same in a library of three: a word is not rare because there are few sounds.
  const few = sounds.listEntries().filter((entry) => ['雪地脚步声', '汽车喇叭', name].includes(entry.name));
  const all = sounds.listEntries();
  // With three sounds a word found in one still weighs ln(103/2) = 3.94; without the 100 added
  // sounds it would be ln(3/2) = 0.41. The full list has to be read before this call, to be put
  // back after it.
  sounds.replaceCache(few);
  expect(sounds.findBestMatch({ prompt })?.entry.name).toBe(name);
  sounds.replaceCache(all);
});

test('a search goes by page and category, and counts all it finds', () => {
  // Gives the total first, then the names on the page, so one comparison shows that the limit does
  // not shorten the count.
  const search = (more: object) => {
    const { matches, total } = sounds.searchMatches({ prompt: 'a door', ...more });
    return [total, ...matches.map(({ entry }) => entry.name)];
  };
  expect(search({})).toEqual([3, '关门', '开门', '敲门']);
  expect(search({ limit: 1, offset: 1 })).toEqual([3, '开门']);
  expect(search({ categoryId: 'city' })).toEqual([0]);
  // Without a prompt every hit scores 0, so a `minScore` above 0 would leave nothing.
  expect(search({ prompt: '', categoryId: 'home', minScore: 0, limit: 1 })).toEqual([8, '关门']);
  // An offset below zero starts at the first entry, and a limit beyond the end gives all six.
  expect(sounds.listEntriesPage({ offset: -5, limit: 500, categoryId: 'city' })).toMatchObject({
    total: 6,
    entries: { length: 6, 0: { name: '汽车喇叭', categoryName: '城市与交通' } },
  });
});

test('the catalog is taken over when it has changed, and left alone when not', async () => {
  // The spy still calls the real method, so the changed catalog below does get stored.
  const replace = vi.spyOn(sounds, 'replaceCache');
  const table = doubles.hosted.table('sfx_catalog');
  const rows = [...table.rows];
  expect(await sounds.syncFromSupabase()).toBe(40);
  expect(replace).not.toHaveBeenCalled();
  // The first row is renamed and the second dropped, which leaves 40 - 1 = 39.
  table.set([{ ...rows[0], name: 'Monsoon' }, ...rows.slice(2)]);
  expect(await sounds.syncFromSupabase()).toBe(39);
  expect(sounds.findBestMatch({ prompt: 'monsoon' })?.entry.id).toBe(rows[0]!.id);
  table.set(rows);
  await sounds.syncFromSupabase();
});

test('without the service the last catalog stays', async () => {
  const { hosted } = doubles;
  // A failure set this way spoils one request: further down, the first listing fails and the next
  // succeeds.
  hosted.fail({ path: '/rest/v1/sfx_catalog' }, { status: 500 });
  await expect(sounds.syncFromSupabase()).rejects.toThrow('500');
  hosted.fail({ path: '/rest/v1/sfx_categories' }, { status: 500 });
  expect((await ask('sfx:listCategories')).map(({ name }) => name)).toContain('天气');
  // A library that is still empty says why, and is filled as soon as it can be.
  const filled = sounds.listEntries();
  sounds.replaceCache([]);
  hosted.fail({ path: '/rest/v1/sfx_catalog' }, { status: 500 });
  expect(await ask('sfx:listCatalog')).toMatchObject({ success: false, error: expect.stringMatching('500') });
  expect(await ask('sfx:listCatalog')).toMatchObject({ total: filled.length });
  // After a restart too.
  expect(initializeSfxCatalogService(database).findBestMatch({ prompt: 'rain' })?.entry.name).toBe('雨声');
  // Opening the library replaces the service that requests use, so `sounds` has to follow it.
  sounds = initializeSfxCatalogService(database);
});

test('a sound that does not arrive whole is not kept', async () => {
  await makeProject({ id: 'p1' });
  const { entry } = sounds.findBestMatch({ prompt: 'rain' })!;
  const path = new URL(entry.ossUrl).pathname;
  const importRain = (more = {}) => ask('sfx:importCatalog', { entryId: entry.id, projectId: 'p1', ...more });
  const folder = join(getProjectDir('p1'), 'assets/audio');

  doubles.hosted.fail({ path }, { status: 404 });
  expect(await importRain()).toMatchObject({
    code: 'DOWNLOAD_FAILED',
    error: expect.stringContaining('404'),
  });
  // A web page in place of the audio must be refused by what it is, since no error status is set
  // here.
  doubles.hosted.fail({ path }, { headers: { 'content-type': 'text/html' }, body: '<html>Sign in</html>' });
  expect(await importRain()).toMatchObject({ code: 'DOWNLOAD_FAILED' });
  // The body has 12 bytes and breaks off after 8. Its beginning looks right, so only the missing
  // end gives it away.
  doubles.hosted.fail({ path }, { body: Buffer.from('RIFF0000WAVE'), cutAfter: 8 });
  expect(await importRain()).toMatchObject({ code: 'DOWNLOAD_FAILED' });
  // The folder may not exist yet. If it does, no partial file may be left in it.
  expect(existsSync(folder) ? readdirSync(folder) : []).toEqual([]);

  const fileName = `sfx-${entry.id}.wav`;
  expect(await importRain()).toEqual({ success: true, fileName, assetUrl: `asset://p1/audio/${fileName}` });
  expect(await importRain()).toMatchObject({ code: 'ALREADY_EXISTS' });
  // A failed overwrite must leave the earlier file intact, which the check for its RIFF beginning
  // shows.
  doubles.hosted.fail({ path }, { body: 'busy' });
  expect(await importRain({ overwrite: true })).toMatchObject({ success: false });
  expect(readFileSync(join(folder, fileName), 'latin1')).toMatch(/^RIFF/);
  expect(await ask('sfx:importCatalog', { entryId: entry.id, projectId: '../x' })).toMatchObject({
    error: 'Invalid projectId: ../x',
  });
});

/**
 * Each node's id is its type. The sound node comes first because `nodeOf` reads `nodes[0]`; the
 * image node is the wrong kind to receive a sound.
 */
const canvas = (prompt: string) =>
  JSON.stringify({
    nodes: ['aiSfx', 'aiImage'].map((type) => ({
      id: type,
      type,
      position: { x: 0, y: 0 },
      data: { prompt },
    })),
    edges: [],
  });

test('a node gets a sound of the library where one fits, and else a new one is ordered', async () => {
  await makeProject({ id: 'series', activeEpisodeId: 'ep-001' }, 2);
  for (const id of ['ep-001', 'ep-002']) putFile('series', `episodes/${id}/canvas.json`, canvas('rain'));
  const nodeOf = (id: string) => JSON.parse(readText('series', `episodes/${id}/canvas.json`)).nodes[0].data;
  // The request names ep-002 while ep-001 is the active episode, so a mix-up of the two would
  // show.
  const place = { projectId: 'series', episodeId: 'ep-002', nodeId: 'aiSfx' };
  const order = { ...place, model: 'sound-1', duration: 2 };

  const found = await ask('sfx:generate', { ...order, prompt: 'a door slams' });
  const assetUrl = expect.stringMatching(/^asset:\/\/series\/audio\/sfx-.*\.wav$/);
  expect(found).toEqual({ success: true, assetUrl });
  // The node keeps its own prompt, although the request had another. The duration is the 1 second
  // of the library's sound, not the 2 that were ordered.
  expect(nodeOf('ep-002')).toEqual({
    prompt: 'rain',
    status: 'done',
    resultAudioPath: assetUrl,
    resultDuration: 1,
  });
  expect(nodeOf('ep-001')).toEqual({ prompt: 'rain' });
  const { nodeId, ...canvasPlace } = place;
  const patch = { nodeId, status: 'done', resultAudioPath: assetUrl, resultDuration: 1 };
  expect(heard).toEqual([{ ...canvasPlace, patch }]);

  // Both ways to a new order: nothing fits, or the library is skipped although "a door slams" was
  // found above. The answer then carries a task id instead of an address.
  for (const wish of [{ prompt: 'a fox in the snow' }, { prompt: 'a door slams', skipCatalog: true }]) {
    const made = await ask('sfx:generate', { ...order, nodeId: wish.prompt, ...wish });
    expect(made).toEqual({ success: true, taskId: expect.any(String) });
  }
});

test('agents search, and put what they found into the node of their episode', async () => {
  const run = { projectId: 'series', episodeId: 'ep-001' };
  const { matches } = await callTool(createSearchSfxTool(), { query: 'thunder' }, run);
  // A search of one word scores 1 wherever that word is found, since its weight is divided by
  // itself.
  expect(matches).toMatchObject([{ name: '雷声', score: 1, durationSeconds: 3 }]);
  // The tool is told 'other', but the sound must land in 'series', the project of the run.
  const apply = (nodeId: string, entryId = matches[0].entryId) =>
    callTool(createApplyCatalogSfxTool(), { entryId, projectId: 'other', nodeId }, run);
  expect(await apply('aiSfx')).toMatchObject({ success: true, resultDuration: 3 });
  // What the project holds already can be used while the service is away.
  doubles.hosted.fail({ path: new URL(matches[0].ossUrl).pathname }, { status: 503 });
  expect(await apply('aiSfx')).toMatchObject({ success: true, resultDuration: 3 });
  expect(JSON.parse(readText('series', 'episodes/ep-001/canvas.json')).nodes[0].data.resultDuration).toBe(3);
  expect(await apply('aiImage')).toMatchObject({ error: 'Node aiImage is not a sound-effect node' });
  expect(await apply('aiSfx', 'gone')).toMatchObject({ error: 'SFX catalog entry not found: gone' });
  // A node that is absent from the stored canvas is reported in the message, unlike a node of the
  // wrong kind, which is an error.
  expect((await apply('unsaved')).message).toContain('The stored canvas has no such node');
});

test('a version without hosted sounds begins with an empty library, which is no failure', async () => {
  vi.stubEnv('TESSALOOM_SERVICES_FILE', '');
  // The new database has no sounds from the earlier tests, and requests now go to this library.
  initializeSfxCatalogService(openMemoryDatabase(':memory:'));
  // Empty counts as success here, whereas an empty library whose service fails reports the error.
  expect(await ask('sfx:listCatalog')).toEqual({ success: true, entries: [], total: 0 });
  expect(await ask('sfx:searchCatalog', { prompt: 'rain' })).toMatchObject({ success: true, total: 0 });
  expect(await ask('sfx:listCategories')).toEqual([]);
  vi.unstubAllEnvs();
});
