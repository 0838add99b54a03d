/*
 * Drives the model and voice catalogs through the handlers that a window calls, against doubles of
 * the hosted service and the gateway, and compares the answers with what ends up in the settings
 * file. One set of doubles, one settings file and one refreshAgents spy serve the whole file, so
 * each test writes the table rows and settings it depends on. Every test starts signed in; several
 * sign out midway, because the catalog, the credentials and the chosen models all depend on the
 * account.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_TTS_VOICES, type ModelCatalogEntry, pickModelForSetting } from '../../common/settings';
import { ask } from '../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { supabaseAuthService } from '../account';
import {
  appendPromptSuffix,
  getAllowedVoiceIds,
  getModelSettings,
  getVoiceCatalogPromptSuffix,
  modelService,
  refreshVoiceCatalogContext,
  registerModelHandlers,
  registerVoiceHandlers,
  updateSettings,
} from '.';
import { buildVoiceCatalogPrompt } from './voices/voiceCatalog';

let doubles: Doubles;
const refreshAgents = vi.fn();
/**
 * A row as the hosted table holds it, in snake case. It has no enabled field, and such a row
 * counts as enabled.
 */
const model = (id: string, type: string, more: object = {}) => ({
  model_id: id,
  display_name: id,
  type,
  sort_order: 1,
  ...more,
});
/**
 * A function, because doubles.home is known only once beforeAll has run.
 */
const settingsFile = () => join(doubles.home, '.tessaloom', 'settings.json');

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  for (const method of ['warn', 'info', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  registerModelHandlers(refreshAgents);
  registerVoiceHandlers();
});
const signIn = () => supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
beforeEach(async () => {
  // The spy outlives a test, so without this toHaveBeenCalledOnce would also count the calls of
  // earlier tests.
  refreshAgents.mockClear();
  await signIn();
});
afterAll(async () => {
  await supabaseAuthService.logout();
  await doubles.stop();
});

test('a fetched catalog renames retired models, drops choices it lacks and outlives the sign-out', async () => {
  doubles.hosted
    .table('ai_models')
    .set([
      model('ltx2.3', 'video', { sort_order: 2 }),
      model('gone', 'chat', { enabled: false }),
      model('seer', 'vision', { enabled: null }),
      model('talker', 'chat', { sort_order: 9, tags: ['recommended'] }),
      model('other', 'chat'),
    ]);
  // Three cases in one: seer is in the catalog but as a vision model, so it cannot stay the chat
  // model; the video name is an old one with spaces around it; the vision choice is valid apart
  // from its spaces.
  const newApi = { chatModel: 'seer', videoModel: ' ltx2.3-relay ', visionModel: ' seer ' };
  await writeFile(settingsFile(), JSON.stringify({ theme: 'dark', newApi }));

  // The recommended talker comes first in spite of its sort_order 9, and ltx2.3 with 2 comes last.
  // The table lists seer before other, yet the answer has them the other way round, so a tie does
  // not keep the order of the table. Only enabled: false hides a row; null does not.
  expect(await ask('models:fetch')).toMatchObject({
    models: [{ id: 'talker' }, { id: 'other' }, { id: 'seer' }, { id: 'ltx2.3' }],
    removedInvalidModels: [{ key: 'chatModel', modelId: 'seer', expectedType: 'chat' }],
  });
  // A valid choice is not rewritten, so seer keeps its spaces, while the renamed video model is
  // stored trimmed. Settings outside newApi survive the rewrite.
  expect(JSON.parse(await readFile(settingsFile(), 'utf8'))).toMatchObject({
    theme: 'dark',
    newApi: { chatModel: '', videoModel: 'ltx2.3', visionModel: ' seer ' },
  });
  expect(refreshAgents).toHaveBeenCalledOnce();

  await supabaseAuthService.logout();
  // Signed out, a fetch answers with empty lists, whereas an explicit refresh fails aloud.
  expect(await ask('models:fetch')).toEqual({ models: [], removedInvalidModels: [] });
  await expect(ask('models:refresh')).rejects.toThrow('Failed to refresh models from Supabase');
  // The catalog fetched earlier is still in memory, so an empty choice resolves to its recommended
  // chat model.
  expect(await modelService.resolveModelSetting('chatModel', {})).toBe('talker');
  expect(refreshAgents).toHaveBeenCalledOnce();
});

test('the account’s catalog judges no names of an own gateway, and each gateway has its own back', async () => {
  const path = '/functions/v1/newapi-credentials';
  // Reads the choices that hold for the gateway now in use; stored below reads the raw file, where
  // the choices for the other gateway are kept as well.
  const chosen = async () => {
    const { chatModel, imageModel } = await getModelSettings();
    return [chatModel, imageModel];
  };
  const stored = async () => JSON.parse(await readFile(settingsFile(), 'utf8')).newApi;
  doubles.hosted.table('ai_models').set([model('talker', 'chat'), model('other', 'chat')]);
  const { url: baseUrl, key: apiKey } = doubles.gateway;
  const own = { chatModel: 'my-llama', imageModel: 'my-painter' };
  await writeFile(settingsFile(), JSON.stringify({ newApi: { baseUrl, apiKey, ...own } }));

  // Without a key of the account the own gateway stands in.
  doubles.hosted.answer({ path }, { status: 500 });
  await ask('models:fetch');
  expect(await stored()).toMatchObject(own);
  // The account change clears the remembered failure, so the account is asked for its key at once
  // and not only after the 30 seconds of backoff.
  await signIn();
  // Now the account's gateway counts. Its catalog knows neither my-llama nor my-painter, so both
  // choices are reported as removed.
  expect(await ask('models:fetch')).toMatchObject({ removedInvalidModels: [{}, {}] });
  await updateSettings((current) => ({ ...current, newApi: { ...current.newApi, chatModel: 'other' } }));
  expect(await chosen()).toEqual(['other', '']);

  await supabaseAuthService.logout();
  expect(await chosen()).toEqual(['my-llama', 'my-painter']);
  await ask('models:fetch');
  expect(await stored()).toMatchObject(own);
  await signIn();
  // The choices made for the account return without a new fetch: other for chat, and still nothing
  // for images.
  expect(await chosen()).toEqual(['other', '']);
  expect(await ask('models:fetch')).toMatchObject({ removedInvalidModels: [] });
  // With the account's gateway in use its choices fill the main fields, and those of the own
  // gateway wait in ownModels.
  expect(await stored()).toMatchObject({ chatModel: 'other', imageModel: '', ownModels: own });
});

test('an empty catalog leaves the settings alone', async () => {
  doubles.hosted.table('ai_models').set([]);
  // Kept as a literal text so that the last check compares the file character by character; even a
  // rewrite with equal content would show.
  const stored = '{"newApi":{"chatModel":"unheard-of"}}';
  await writeFile(settingsFile(), stored);
  expect(await ask('models:fetch')).toEqual({ models: [], removedInvalidModels: [] });
  await expect(ask('models:refresh')).rejects.toThrow('No models returned from Supabase');
  expect(await readFile(settingsFile(), 'utf8')).toBe(stored);
});

test('an empty choice takes the catalog’s first model, an observer that of the chat', () => {
  const entry = (id: string, more: Partial<ModelCatalogEntry>): ModelCatalogEntry => ({
    id,
    displayName: id,
    type: 'chat',
    tags: [],
    sortOrder: 1,
    ...more,
  });
  const catalog = [
    entry('b', { displayName: '张', tags: ['recommended'], sortOrder: 2 }),
    entry('a', { displayName: '安', tags: ['recommended'], sortOrder: 2 }),
    entry('c', {}),
  ];
  // The observer follows the chat model, trimmed. The catalog has no m1, so a name that is set is
  // not checked against it here.
  expect(pickModelForSetting('observerModel', { chatModel: ' m1 ' }, catalog)).toBe('m1');
  // A blank chat model counts as none. The recommended a and b beat c although c has the lower
  // sortOrder, and a wins their tie although b is listed first.
  expect(pickModelForSetting('observerModel', { chatModel: ' ' }, catalog)).toBe('a');
  expect(pickModelForSetting('chatModel', null, null)).toBe('');
  // A sound effect is no piece of music, also when the catalog has nothing else or an old setting says so.
  const music = entry('ace-step-1.5', { type: 'sfx', tags: ['recommended'] });
  expect(pickModelForSetting('sfxModel', {}, [music, entry('whoosh', { type: 'sfx' })])).toBe('whoosh');
  // With only a music model on offer the answer is empty, and the stored choice is not honoured
  // either.
  expect(pickModelForSetting('sfxModel', { sfxModel: 'ace-step-1.5' }, [music])).toBe('');
  // All three are equal in tags and sort order and film-1 stands last, so its choice cannot come
  // from the order of the list.
  const films = ['quorvel-studio', 'ltx2.3-director', 'film-1'].map((id) => entry(id, { type: 'video' }));
  expect(pickModelForSetting('videoModel', {}, films)).toBe('film-1');
});

test('voices come from the hosted list, else from the program, and the agents hear of them', async () => {
  doubles.hosted.table('voices').set([
    { voice_id: 'v2', name: '沉稳男声', sort_order: 2 },
    { voice_id: 'v1', name: '男女合声', sort_order: 1, category: ' 对话 ' },
    { voice_id: 'v3', name: 'off', sort_order: 3, enabled: false },
  ]);
  expect(await ask('voices:fetch')).toEqual([
    { id: 'v1', name: '男女合声', category: ' 对话 ' },
    { id: 'v2', name: '沉稳男声' },
  ]);
  expect(getAllowedVoiceIds()).toEqual(['v1', 'v2']);
  // A voice without a category gets a dash in that column, and its sex is read from the name.
  expect(getVoiceCatalogPromptSuffix()).toContain('| v2 | 沉稳男声 | — | 男声，按名称气质匹配角色 |');

  // Without the service they stay, also after the next start, and a refresh brings none.
  const down = () => doubles.hosted.fail({ path: '/rest/v1/voices' }, { status: 500 });
  // Armed again before each request that has to fail.
  down();
  // The refresh reports an empty list for the failed request, while the fetch below falls back on
  // the voices received before.
  expect(await ask('voices:refresh')).toEqual([]);
  down();
  expect(await ask('voices:fetch')).toMatchObject([{ id: 'v1' }, { id: 'v2' }]);
  expect(getAllowedVoiceIds()).toEqual(['v1', 'v2']);
  await refreshVoiceCatalogContext();
  expect(getAllowedVoiceIds()).toEqual(['v1', 'v2']);

  await supabaseAuthService.logout();
  expect(await ask('voices:refresh')).toEqual(DEFAULT_TTS_VOICES);
  expect(getAllowedVoiceIds()).toEqual(DEFAULT_TTS_VOICES.map(({ id }) => id));
  // No voices make an empty suffix, and the prompt then stays exactly as it was.
  expect(appendPromptSuffix('base', buildVoiceCatalogPrompt([]))).toBe('base');
  // Narrators have a sex, too.
  const rowOf = (name: string, category?: string) =>
    buildVoiceCatalogPrompt([{ id: 'v', name, ...(category && { category }) }])
      .split(' | ')
      .at(-1);
  expect(rowOf('知性女性', '旁白')).toBe('女声，旁白类，适合主口播/解说 |');
  expect(rowOf('磁性大叔')).toBe('男声，按名称气质匹配角色 |');
  // The word female contains male, so a plain search for male would give the wrong sex.
  expect(rowOf('Calm female')).toBe('女声，按名称气质匹配角色 |');
  // A name that tells no sex leaves that part out, and only the category speaks.
  expect(rowOf('Vega', '对话')).toBe('对话类，适合多角色台词 |');
});
