/*
 * Runs the import, search, change, deletion and playing of the user's sounds through the same
 * requests that windows send, on real files in a fresh home folder and a database in memory. The
 * tests share that state and depend on their order: the first needs the cache folder to be absent,
 * the second creates it and leaves one imported sound behind, and the third plays that sound and a
 * cached file.
 */
import { mkdirSync, readdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { beforeAll, expect, test, vi } from 'vitest';
import { schemes } from '../../../platform/desktop';
import { ask } from '../../../tests/askAsWindow';
import { tone } from '../../../tests/doubles';
import { makeProject, useFreshHome } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import {
  initializeSfxCatalogService,
  registerSfxAudioProtocols,
  registerSfxHandlers,
  type SfxCatalogService,
} from '..';

let home: string;
let cache: string;
let sounds: SfxCatalogService;
const library = () => readdirSync(join(home, '.tessaloom/sfx-library'));
const metadata = {
  name: '吉他',
  categoryId: 'people',
  aliases: ['拨弦'],
  tags: [],
  promptExamples: ['strumming a guitar'],
  durationSeconds: 1,
  license: 'manual-upload',
};
/**
 * The name is joined to the cache folder, so it may also lead out of it.
 */
const take = (name: string) =>
  ask('sfx:importUserFromJianying', { sourcePath: join(cache, name), sourceApp: 'capcut', metadata });
const scan = async () => {
  const answer = await ask('sfx:listJianyingCache');
  if (!answer.success) throw new Error(answer.error);
  return answer.files;
};

beforeAll(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  home = useFreshHome();
  // An empty value counts as unset, which leaves only the Movies folder of the fresh home to be
  // searched.
  vi.stubEnv('LOCALAPPDATA', '');
  cache = join(home, 'Movies/CapCut/User Data/Cache/music');
  sounds = initializeSfxCatalogService(openMemoryDatabase(':memory:'));
  registerSfxHandlers();
  registerSfxAudioProtocols();
});

test('without an editing program there is nothing to import', async () => {
  expect(await scan()).toEqual([]);
  writeFileSync(join(home, 'a.mp3'), 'a');
  // Five steps up from the music folder lead to the home folder. The file exists, but without any
  // cache folder its path is refused.
  expect(await take('../../../../../a.mp3')).toMatchObject({ code: 'INVALID_SOURCE' });
});

test('a sound is taken once, is found like any other, and goes for good', async () => {
  // The sound in the deeper folder and the text file must not be listed, as only audio files
  // directly in the music folder count.
  mkdirSync(join(cache, 'deeper'), { recursive: true });
  for (const name of ['Guitar.WAV', 'copy.wav', 'deeper/no.wav', 'no.txt'])
    writeFileSync(join(cache, name), tone());
  writeFileSync(join(cache, 'other.mp3'), 'b');
  // One second after the epoch makes this the oldest file, so it must come last in a scan.
  utimesSync(join(cache, 'other.mp3'), 1, 1);

  // Both hold the same bytes and are requested together. Either may win, so the id is taken from
  // whichever answer succeeded.
  const answers = await Promise.all([take('Guitar.WAV'), take('copy.wav')]);
  const entryId = answers.flatMap((one) => (one.success ? one.entryId : []))[0]!;
  const second = answers.find((one) => !one.success);
  expect(second).toMatchObject({ code: 'ALREADY_IMPORTED', existingEntryId: entryId });
  expect(library()).toEqual([`${entryId}.wav`]);
  const known = { alreadyImported: true, existingEntryId: entryId };
  const files = await scan();
  expect(files.at(-1)).toMatchObject({ fileName: 'other.mp3', alreadyImported: false });
  // Both copies count as imported although one was taken, because they are matched by content.
  expect(files.slice(0, 2)).toMatchObject([known, known]);

  expect(sounds.findBestMatch({ prompt: '拨弦' })?.entry.id).toBe(entryId);
  await makeProject({ id: 'p1' });
  expect(await ask('sfx:importCatalog', { entryId, projectId: 'p1' })).toMatchObject({
    fileName: `sfx-${entryId}.wav`,
  });
  await ask('sfx:updateUserEntry', { entryId, metadata: { ...metadata, aliases: ['琴声'] } });
  expect(sounds.findBestMatch({ prompt: '拨弦' })).toBeUndefined();
  // The new metadata names no sortOrder, so the place given at the import stays.
  expect(sounds.findBestMatch({ prompt: '琴声' })?.entry.sortOrder).toBe(10_000);

  await ask('sfx:updateUserEntry', { entryId, metadata: { ...metadata, enabled: false } });
  expect(sounds.searchMatches({ prompt: 'guitar' }).total).toBe(0);
  // A sound that is switched off cannot be changed, yet its content still blocks a new import
  // until it is deleted.
  expect(await ask('sfx:updateUserEntry', { entryId, metadata })).toMatchObject({ code: 'NOT_FOUND' });
  expect(await take('copy.wav')).toMatchObject({ code: 'ALREADY_IMPORTED' });
  expect(await ask('sfx:deleteUserEntry', { entryId })).toMatchObject({ success: true });
  expect(library()).toEqual([]);
  // Deleting frees the content for another import, and the next test plays this sound.
  expect(await take('copy.wav')).toMatchObject({ success: true });
});

test('windows play sounds of the library and of the cache, and nothing else', async () => {
  const play = async (url: string) => {
    const { signal } = new AbortController();
    const answer = await schemes.answer(url.split(':')[0]!, { url, method: 'GET', headers: {}, signal });
    // A body may be text or a stream; the first 40 characters are enough to tell a WAV header or a
    // message.
    const body = typeof answer.body === 'string' ? answer.body : await text(answer.body as never);
    return `${answer.status} ${body.slice(0, 40)}`;
  };
  const [own] = sounds.listEntries();
  expect(await play(own!.previewUrl)).toMatch(/^200 RIFF/);
  const cached = (await scan()).find(({ fileName }) => fileName === 'other.mp3')!;
  expect(await play(cached.previewUrl)).toBe('200 b');
  expect(await play('sfxlib://gone')).toBe('404 SFX entry not found');
  expect(await play('jianying-cache://elsewhere/YQ')).toBe('400 Invalid jianying-cache URL');

  writeFileSync(join(home, 'secret.mp3'), 'secret');
  symlinkSync(join(home, 'secret.mp3'), join(cache, 'link.mp3'));
  // A link inside the cache that points out of it, a file outside, and a path that does not exist
  // and merely begins like the cache folder.
  for (const path of [join(cache, 'link.mp3'), join(home, 'secret.mp3'), `${cache}-old`]) {
    const url = `jianying-cache://local/${Buffer.from(path).toString('base64url')}`;
    expect(await play(url)).toMatch(/^500 (Path is outside|Jianying cache path not found)/);
  }
  rmSync(join(cache, 'link.mp3'));
});
