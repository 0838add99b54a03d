/*
 * Drives the cast handlers of a short drama through `ask`, as a window would, and checks both the
 * answers and the JSON, pictures and sounds left in the project folder. The setup starts the
 * doubles, registers the handlers and gives the task queue a database in memory. Most tests share
 * one project and its queue, so they use ids of their own, while those needing an exact list or
 * review make a fresh project. Pictures are finished by the queue after the answer, so their state
 * is polled with `vi.waitFor` before the next step relies on it.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { normalizeCharacter, type SeriesCharacter } from '../../common/series';
import { ask, dataOf } from '../../tests/askAsWindow';
import { type Doubles, gate, picture, startDoubles, tone } from '../../tests/doubles';
import { plainWorkspaceFiles } from '../../tests/projects';
import { registerImageTasks } from '../generation';
import { openMemoryDatabase } from '../memory';
import { getProjectDir, readSeriesCharacter, readSeriesLocation } from '../projects';
import { registerMediaTaskHandlers, taskQueueService } from '../tasks';
import { filesOf, makeShortDrama } from './fixtures';
import { registerSeriesHandlers } from './registerSeriesHandlers';

let doubles: Doubles;
let stop: () => void;
let projectId: string;
let drama: ReturnType<typeof filesOf>;
beforeAll(async () => {
  // Broken files and failed tasks are provoked on purpose below, and `onlyReadable` warns about
  // each file it leaves out.
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerImageTasks();
  registerSeriesHandlers({ files: plainWorkspaceFiles });
  registerMediaTaskHandlers();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
  ({ id: projectId } = await makeShortDrama(1));
  drama = filesOf(projectId);
});
afterAll(async () => {
  // The queue goes first, so that it starts nothing more against servers that are already down.
  stop();
  await doubles.stop();
});

/**
 * Sends no `record`, which makes the save an addition: the id handed back can differ from the one
 * asked for when that is taken.
 */
const addCharacter = (id: string, name: string) =>
  dataOf(ask('series:saveCharacter', { projectId, id, name }));

test('the narrator leads the list, and a broken file hides only itself', async () => {
  // The list is compared as a whole, so the characters other tests add to the shared project must
  // stay out of it.
  const { id } = await makeShortDrama(1);
  for (const name of ['周', '安']) {
    await dataOf(ask('series:saveCharacter', { projectId: id, id: `char-${name}`, name }));
  }
  filesOf(id).write('characters/broken.json', '{');
  // This parses, but an array is not a plain object, so it is turned down after the parser rather
  // than by it.
  filesOf(id).write('characters/odd.json', ['char-odd']);
  const { characters } = await dataOf(ask('series:listCharacters', { projectId: id }));
  // By name alone the narrator would stand in the middle (an, pang, zhou); `isSystem` is compared
  // first and lifts it to the front. The other two were added in the opposite order.
  expect(characters.map(({ name }) => name)).toEqual(['旁白', '安', '周']);
  // Without `timeVariants` this is an incomplete location. It has to come back exactly as written,
  // since locations are not normalized on reading.
  const written = { id: 'loc-half', name: '门口', mood: 'dark' };
  filesOf(id).write('locations/half.json', written);
  filesOf(id).write('locations/broken.json', '{');
  // No window could be sent it, nor the others with it.
  filesOf(id).write('locations/deep.json', `{"id": "deep", "x": ${'['.repeat(5000)}${']'.repeat(5000)}}`);
  expect(await dataOf(ask('series:listLocations', { projectId: id }))).toEqual({ locations: [written] });
});

test('a second of the same name never replaces the first', async () => {
  const first = await addCharacter('char-lin', '林');
  // With a `record` the same id means a change to the stored character, so this puts a trait on
  // the first one that a replacement would wipe out.
  const record = { ...first, fixedTraits: ['短发'] };
  await dataOf(ask('series:saveCharacter', { projectId, id: first.id, name: '林', record }));
  // The lock on additions makes the two run one after the other: one finds `char-lin` taken and
  // gets `-2`, the other finds both taken and gets `-3`. Which is which does not matter, hence the
  // sorting.
  const [second, third] = await Promise.all([addCharacter('char-lin', '林'), addCharacter('char-lin', '林')]);
  expect([second.id, third.id].sort()).toEqual(['char-lin-2', 'char-lin-3']);
  expect((await readSeriesCharacter(projectId, 'char-lin')).fixedTraits).toEqual(['短发']);

  const lan = { projectId, id: 'char-lan', name: '兰' };
  // A change and an addition race for an id that does not exist yet. If the change wins, it
  // creates `char-lan` and the addition moves on to `char-lan-2`; if the addition wins, the age is
  // laid over it. The two checks below hold in either order.
  const [, added] = await Promise.all([
    dataOf(ask('series:saveCharacter', { ...lan, record: { age: '30' } })),
    dataOf(ask('series:saveCharacter', { ...lan, role: 'antagonist' })),
  ]);
  expect((await readSeriesCharacter(projectId, 'char-lan')).age).toBe('30');
  expect((await readSeriesCharacter(projectId, added.id)).role).toBe('antagonist');

  const add = () => dataOf(ask('series:saveLocation', { projectId, id: 'loc-roof', name: '天台' }));
  expect([(await add()).id, (await add()).id]).toEqual(['loc-roof', 'loc-roof-2']);
});

test('a saved profile changes what it names, never the voice, and cannot become another character', async () => {
  const stored = normalizeCharacter({
    id: 'char-mei',
    name: '梅',
    age: '28',
    identity: '店主',
    anchorStatus: 'ready',
    anchorImageUrl: 'asset://p/anchors/characters/char-mei.jpg',
    referenceAudioUrl: 'asset://p/audio/characters/char-mei.mp3',
    voiceStatus: 'ready',
    updatedAt: '2026-01-02T00:00:00.000Z',
  });
  drama.write('characters/char-mei.json', stored);
  const save = (id: string, record: Partial<SeriesCharacter>) =>
    ask('series:saveCharacter', { projectId, id, name: ' 小梅 ', record });

  // As the window read it before the anchor was made.
  const { identity: _, updatedAt: __, ...rest } = stored;
  // An unfinished state in the record makes the stored anchor win, both status and picture, so the
  // finished image survives this stale copy.
  const old = { anchorStatus: 'generating', anchorImageUrl: undefined } as const;
  const voice = { referenceAudioUrl: 'asset://p/x.mp3', voiceStatus: 'missing' } as const;
  // `identity` is present with the value undefined, which empties the field; leaving the key out
  // would have kept "店主".
  const changes = { ...old, ...voice, identity: undefined, updatedAt: new Date().toISOString() };
  // The time is that of the save, not the one sent, so it cannot be compared with a fixed value.
  const { updatedAt, ...saved } = await dataOf(save('char-mei', changes));
  // Older texts still say the name from before.
  expect(saved).toEqual({ ...rest, name: '小梅', formerNames: ['梅'] });

  // No name is sent here, neither beside the record nor in it, so the stored one has to carry
  // over.
  const written = await dataOf(
    ask('series:saveCharacter', { projectId, id: 'char-mei', record: { age: '29' } }),
  );
  expect(written).toMatchObject({ name: '小梅', role: 'lead', age: '29', anchorStatus: 'ready' });
  // With nothing stored and no name given, the save stops before it writes; otherwise a lone age
  // would bring a deleted character back.
  const gone = { projectId, id: 'char-gone', record: { age: '29' } };
  expect(await ask('series:saveCharacter', gone)).toMatchObject({ error: 'castMemberNotFound' });
  expect(drama.has('characters/char-gone.json')).toBe(false);
  // Cut off in the middle, so reading fails with something other than ENOENT. Although `save`
  // supplies a name, the error is passed on instead of a new character being written over what is
  // left.
  drama.write('characters/char-half.json', '{ "name": "半');
  expect(await save('char-half', { age: '29' })).toMatchObject({ success: false });

  // A finished picture is the one anchor state taken from the record, so here the sent image
  // replaces the stored one.
  const chosen = { anchorStatus: 'ready', anchorImageUrl: 'asset://p/images/mei.png' } as const;
  expect(await dataOf(save('char-mei', chosen))).toMatchObject({ anchorImageUrl: chosen.anchorImageUrl });
  // The record still carries the id `char-mei`, and a record whose id differs from the one
  // addressed is refused before anything is read or written.
  expect(await save('char-narrator', stored)).toEqual({ success: false, error: 'systemCharacterLocked' });
});

test('an anchor is made by the queue and lands in its character', async () => {
  await addCharacter('char-hero', '英雄');
  const dataUrl = `data:image/png;base64,${(await picture('40x20', 'red')).toString('base64')}`;
  const wish = { projectId, prompt: 'a hero', model: 'image-1', size: '64x96' };
  // Two references more than the task takes on: six go in, four are found in its arguments.
  const request = { ...wish, characterId: 'char-hero', referenceImageDataUrls: Array(6).fill(dataUrl) };
  const { success, taskId } = (await ask('series:generateCharacterAnchor', request)) as never;
  expect(success).toBe(true);
  expect(taskQueueService.getTaskById(taskId)?.args.referenceImageDataUrls).toHaveLength(4);
  await vi.waitFor(async () => {
    expect(await readSeriesCharacter(projectId, 'char-hero')).toMatchObject({
      anchorStatus: 'ready',
      anchorImageUrl: `asset://${projectId}/anchors/characters/char-hero.jpg`,
    });
  });

  // Orders again with `keepsFace` and returns what the task was given. It waits for the picture to
  // be ready before returning, because an order made while another is under way would be refused.
  const redrawn = async () => {
    const { taskId } = (await ask('series:generateCharacterAnchor', {
      ...request,
      keepsFace: true,
    })) as never;
    const { prompt, referenceImageDataUrls } = taskQueueService.getTaskById(taskId)!.args as never;
    await vi.waitFor(async () =>
      expect((await readSeriesCharacter(projectId, 'char-hero')).anchorStatus).toBe('ready'),
    );
    return { prompt, first: referenceImageDataUrls[0] };
  };
  // The character's own anchor now leads the references, and a line about the face is added below
  // the prompt.
  expect(await redrawn()).toEqual({
    prompt: expect.stringMatching(/^a hero\n.+ keep the face/),
    first: `asset://${projectId}/anchors/characters/char-hero.jpg`,
  });
  // Whoever wrote the card may have had another project's picture in mind.
  const card = await readSeriesCharacter(projectId, 'char-hero');
  // Written straight to the file, past the save handler, as an agent would do it.
  drama.write(
    'characters/char-hero.json',
    JSON.stringify({ ...card, anchorImageUrl: 'asset://other/images/a.png' }),
  );
  // An anchor outside this project is not used: the prompt stays as sent, and the first reference
  // is a temporary file instead of the card's picture.
  expect(await redrawn()).toEqual({
    prompt: 'a hero',
    first: expect.stringContaining('__tl-ai-img-ref-tmp-'),
  });

  // A remote address is not accepted as a reference. The refusal also shows on the character,
  // whose anchor was ready a moment ago.
  const refused = { ...request, referenceImageDataUrls: ['https://host.example/a.png'] };
  expect(await ask('series:generateCharacterAnchor', refused)).toMatchObject({ success: false });
  expect((await readSeriesCharacter(projectId, 'char-hero')).anchorStatus).toBe('failed');
  expect(await ask('series:generateCharacterAnchor', { ...wish, characterId: '' })).toEqual({
    success: false,
    error: 'characterId is required',
  });

  await dataOf(ask('series:saveLocation', { projectId, id: 'loc-yard', name: '院子' }));
  const yard = { ...wish, locationId: 'loc-yard' };
  expect(await ask('series:generateLocationAnchor', { ...yard, timeVariantId: 'day' })).toMatchObject({
    success: true,
  });
  // The new location has a single variant, `day`, so an order for `night` finds nothing to draw
  // for.
  expect(await ask('series:generateLocationAnchor', { ...yard, timeVariantId: 'night' })).toMatchObject({
    success: false,
  });
  // Location id and variant id both go into the file name, which keeps the pictures of several
  // variants apart.
  const ready = { anchorStatus: 'ready', anchorImageUrl: expect.stringMatching(/loc-yard-day\.jpg$/) };
  await vi.waitFor(async () => {
    expect((await readSeriesLocation(projectId, 'loc-yard')).timeVariants).toMatchObject([ready]);
  });
});

test('what agents wrote under another file name, or without its lists, is drawn and saved all the same', async () => {
  // The file is not named after the id, the traits are a bare string and the age is a number; all
  // three have to be coped with on reading.
  drama.write('characters/wen.json', { id: 'char-wen', name: '温', fixedTraits: '白胡子', age: 62 });
  // The variant is a plain string, so its text has to serve as the id in the order below and as
  // the label in the saved file.
  drama.write('locations/hut.json', { id: 'loc-hut', name: '木屋', timeVariants: ['清晨'] });
  const order = { projectId, prompt: 'p', model: 'image-1' };
  const asked = [
    ask('series:generateCharacterAnchor', { ...order, characterId: 'char-wen' }),
    ask('series:generateLocationAnchor', { ...order, locationId: 'loc-hut', timeVariantId: '清晨' }),
  ];
  expect(await Promise.all(asked)).toMatchObject([{ success: true }, { success: true }]);
  // Saved while the picture may still be in the making. Both write to the same card, so the wait
  // below checks that age and anchor have each survived the other.
  await dataOf(ask('series:saveCharacter', { projectId, id: 'char-wen', record: { age: '63' } }));
  await vi.waitFor(() => {
    const ready = { anchorStatus: 'ready' };
    expect(drama.readJson('characters/wen.json')).toMatchObject({
      ...ready,
      age: '63',
      fixedTraits: ['白胡子'],
    });
    expect(drama.readJson('locations/hut.json')).toMatchObject({
      timeVariants: [{ label: '清晨', ...ready }],
    });
  });
  // The changes went into `wen.json`; a second file named after the id would have split the
  // character in two.
  expect(drama.has('characters/char-wen.json')).toBe(false);
  // The id counts as taken although no file bears its name, because the lookup goes by the id
  // inside the record.
  expect((await addCharacter('char-wen', '温')).id).toBe('char-wen-2');
  // A copy of a card: since `char-wen-2.json` exists too, this one is listed under its file name.
  // `wen.json` keeps `char-wen`, as there is no `char-wen.json` to confuse it with.
  drama.write('characters/char-wen-2-old.json', { id: 'char-wen-2', name: '温' });
  const { characters } = await dataOf(ask('series:listCharacters', { projectId }));
  const ids = characters.map(({ id }) => id).filter((id) => id.includes('wen'));
  expect(ids.sort()).toEqual(['char-wen', 'char-wen-2', 'char-wen-2-old']);
  const gone = { ...order, characterId: 'char-gone' };
  expect(await ask('series:generateCharacterAnchor', gone)).toMatchObject({ error: 'castMemberNotFound' });
});

test('a picture is paid for once: pressed twice, or again after its download broke', async () => {
  await addCharacter('char-twin', '双');
  const { gateway, files } = doubles;
  const png = await picture('40x60', 'green');
  const orders = () => gateway.requests.filter(({ path }) => path.includes('/images/')).length;
  // The gateway has already served earlier tests, so only the difference counts.
  const before = orders();
  // The order itself succeeds and answers with the address of a picture, while the file server
  // refuses to hand it out: made, but not fetched.
  gateway.disturb = ({ path }) =>
    path.includes('/images/') ? { json: { data: [{ url: files.put('/twin.png', png) }] } } : undefined;
  files.disturb = () => ({ status: 404 });
  const twin = { projectId, characterId: 'char-twin', prompt: 'twins', model: 'image-1' };
  const reference = `data:image/png;base64,${png.toString('base64')}`;
  const press = () => ask('series:generateCharacterAnchor', { ...twin, referenceImageDataUrls: [reference] });
  const state = async () => (await readSeriesCharacter(projectId, 'char-twin')).anchorStatus;

  // Either press may come first, so the answers are sorted; the empty string stands for the one
  // that was accepted.
  const answers = await Promise.all([press(), press()]);
  expect(answers.map((answer) => (answer.success ? '' : answer.error)).sort()).toEqual([
    '',
    'anchorUnderWay',
  ]);
  await vi.waitFor(async () => expect(await state()).toBe('failed'));
  // The download works again, and the same order is repeated. It must end in a picture without a
  // further request to the gateway, which the count at the end proves.
  files.disturb = () => undefined;
  await press();
  await vi.waitFor(async () => expect(await state()).toBe('ready'));
  gateway.disturb = () => undefined;
  expect(orders() - before).toBe(1);
});

test('a picture tried again from the list of tasks is on its way, and never beside another order', async () => {
  await addCharacter('char-again', '再');
  const { gateway } = doubles;
  const makers = { ...gateway.makers };
  let held = gate();
  // Holds the picture back until the gate opens, so that the state in between can be observed.
  // `held` is read at the time of the call, which lets a later gate take effect; `ask` here is the
  // maker's arguments, not the imported function.
  gateway.makers.picture = async (...ask) => {
    await held.opened;
    return makers.picture(...ask);
  };
  const order = { projectId, characterId: 'char-again', model: 'image-1' };
  const isNow = (state: string) =>
    vi.waitFor(async () =>
      expect((await readSeriesCharacter(projectId, 'char-again')).anchorStatus).toBe(state),
    );
  // Makes the first order fail, which leaves a task that can be tried again.
  gateway.answer({ path: '/v1/images/generations' }, { status: 400, json: {} });
  const first = await ask('series:generateCharacterAnchor', { ...order, prompt: 'first' });
  const retry = () => ask('mediaTask:retry', { taskId: first.success ? first.taskId : '' });
  await isNow('failed');
  await ask('series:generateCharacterAnchor', { ...order, prompt: 'second' });
  // The second order is still waiting at the gate, so retrying the first would put two pictures to
  // work on one anchor.
  expect(await retry()).toEqual({ success: false, error: '这张锚点图正在生成中' });
  held.open();
  await isNow('ready');
  // A new, closed gate: with the old one open, the retried picture could be ready before
  // `generating` was seen.
  held = gate();
  expect(await retry()).toMatchObject({ success: true });
  await isNow('generating');
  held.open();
  await isNow('ready');
  gateway.makers = makers;
});

test('a picture whose task is gone does not stay on its way for ever', async () => {
  // Put on disk as under way without any task in the queue, which is what listing has to notice
  // and settle as failed.
  const lost = { id: 'char-lost', name: '失', anchorStatus: 'generating' };
  drama.write('characters/char-lost.json', lost);
  // Two variants, so that settling has to reach beyond the first one.
  const variants = ['day', 'night'].map((id) => ({ id, label: id, anchorStatus: 'generating' }));
  drama.write('locations/loc-lost.json', { id: 'loc-lost', name: '失', timeVariants: variants });
  const { characters } = await dataOf(ask('series:listCharacters', { projectId }));
  const { locations } = await dataOf(ask('series:listLocations', { projectId }));
  expect(characters.find(({ id }) => id === lost.id)?.anchorStatus).toBe('failed');
  const place = locations.find(({ id }) => id === 'loc-lost');
  expect(place?.timeVariants.map(({ anchorStatus }) => anchorStatus)).toEqual(['failed', 'failed']);
});

test('a reference voice replaces the one before it, and only when it is good', async () => {
  await addCharacter('char-voice', '声');
  const sounds = () => readdirSync(join(getProjectDir(projectId), 'assets/audio/characters'));
  // Three seconds lie below the lower limit of five; the six seconds of the next file lie within
  // it, and its capitals check that the extension is matched regardless of case.
  const short = drama.write('temp/short.wav', tone(3));
  const long = drama.write('temp/LONG.WAV', tone(6));
  const character = { projectId, characterId: 'char-voice' };
  const upload = (sourcePath: string) =>
    ask('series:importCharacterReferenceAudio', { ...character, source: 'manual', sourcePath });
  const pick = (previewUrl: string) =>
    ask('series:importCharacterReferenceAudio', {
      ...character,
      source: 'voice',
      previewUrl,
      sourceVoiceId: 'v1',
    });

  const preview = doubles.files.put('/voices/v1.mp3', tone(6));
  expect(await dataOf(pick(preview))).toMatchObject({
    referenceAudioUrl: `asset://${projectId}/audio/characters/char-voice.mp3`,
    sourceVoiceId: 'v1',
    voiceStatus: 'ready',
  });
  // One failure for the length, one for the format, one for the download. Nothing was written
  // under the `.aac` name, so that error also shows the extension being judged before the content.
  const failures = [upload(short), upload(`${long}.aac`), pick(`${preview}.gone`)];
  expect((await Promise.all(failures)).map((answer) => !answer.success && answer.error)).toEqual([
    'Reference audio must be between 5 seconds and 1 minute',
    'Unsupported reference audio format',
    'Failed to fetch preview: 404',
  ]);
  // The voice picked before is still there, and none of the failed attempts left a file behind.
  expect(sounds()).toEqual(['char-voice.mp3']);

  const uploaded = await dataOf(upload(long));
  expect(uploaded).toMatchObject({ referenceAudioSource: 'manual', voiceStatus: 'ready' });
  // The upload has no voice it was picked from, so the id of the earlier one must not linger on
  // the character.
  expect(uploaded).not.toHaveProperty('sourceVoiceId');
  // The format changed from mp3 to wav, so the old file would not simply be overwritten: it has to
  // be removed.
  expect(sounds()).toEqual(['char-voice.wav']);

  expect(await dataOf(ask('series:clearCharacterReferenceAudio', character))).toMatchObject({
    voiceStatus: 'missing',
  });
  expect(sounds()).toEqual([]);
});

test('the review reads the files of the drama and keeps its findings there', async () => {
  const fresh = await makeShortDrama(2, { shortDramaGenrePlaybookId: 'revenge' });
  const review = () => ask('series:runContinuityReview', { projectId: fresh.id });
  // The kind of companion file macOS lays beside a real one. Its content is no JSON, so the review
  // gets through only if it passes the name over.
  filesOf(fresh.id).write('characters/._char-narrator.json', '\0');
  // Gives both episodes their three texts, so that a finding about a missing `.md` would be a
  // false one. Other findings are allowed.
  for (const episode of ['ep-001', 'ep-002'])
    for (const name of ['script', 'storyboard', 'assets-prompts'])
      filesOf(fresh.id).write(`episodes/${episode}/${name}.md`, '# 天台\n\n雨夜');
  const { path, issues, reviewFocus } = await dataOf(review());
  expect(reviewFocus).toHaveLength(4);
  expect(issues.map(({ episodeId, message }) => `${episodeId ?? ''} ${message}`)).not.toContainEqual(
    expect.stringMatching(/缺少 .*\.md/),
  );
  expect(path).toBe(join(getProjectDir(fresh.id), 'continuity-issues.json'));
  expect(filesOf(fresh.id).readJson('continuity-issues.json')).toMatchObject({ issues, reviewFocus });

  // A location of just an id and a name can be listed, but the review refuses to work with it and
  // names it in the error.
  filesOf(fresh.id).write('locations/roof.json', { id: 'loc-roof', name: '天台' });
  expect(await review()).toEqual({
    success: false,
    error: expect.stringContaining('天台'),
  });
  expect(await ask('series:runContinuityReview', { projectId: 'none' })).toMatchObject({
    error: 'notShortDramaProject',
  });
});
