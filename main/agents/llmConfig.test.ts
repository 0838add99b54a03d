/*
 * Checks, against doubles of the gateway and the account service, how model endpoints and the
 * model that condenses talks follow saved settings, sign-ins and refused models. Endpoints are
 * built from a configuration and then driven by hand through `follow` and `replaceModel`. The
 * tests share settings and account and depend on their order: the last one needs the model name
 * and the gateway address that the second leaves saved.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppSettings } from '../../common/settings';
import { ask } from '../../tests/askAsWindow';
import { type Doubles, gate, startDoubles } from '../../tests/doubles';
import { supabaseAuthService } from '../account';
import { buildMemoryOptions } from '../memory';
import { registerSettingsHandlers, updateSettings } from '../settings';
import { buildModelEndpoint, refreshAgentLlmConfig, refreshObserverModel } from './llmConfig';

let doubles: Doubles;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
});
afterAll(() => doubles.stop());

test('who saves the settings does not wait for a silent account service; its models count once it answers', async () => {
  const { opened, open } = gate();
  const json = { apiKey: doubles.gateway.key, baseUrl: doubles.gateway.url };
  // The credentials stay unanswered until `open()` is called, so the save below can only finish if
  // it goes by what is already known.
  doubles.hosted.answer({ path: '/functions/v1/newapi-credentials' }, { delay: opened, json });
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  registerSettingsHandlers(refreshObserverModel);
  const { model } = buildMemoryOptions().observationalMemory;

  const newApi = { chatModel: 'mine', accountModels: { chatModel: 'theirs' } };
  const saved = await ask('settings:save', { settings: { newApi } as AppSettings });
  expect([saved.success, model()]).toEqual([true, 'custom/mine']);
  // Only now can the background read in `refreshObserverModel` finish and replace the name, hence
  // the polling.
  open();
  await expect.poll(model).toBe('custom/theirs');
});

test('what a run asks follows who signs in and out', async () => {
  const { user } = doubles.hosted;
  const saveOwn = (newApi: Partial<AppSettings['newApi']>) =>
    updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ...newApi } }));
  await supabaseAuthService.login(user.email, user.password);
  const config = await refreshAgentLlmConfig();
  const endpoint = buildModelEndpoint({ ...config, model: 'picked' });
  const accountKey = endpoint.apiKey;
  expect([await endpoint.follow!(), endpoint.id]).toEqual([false, 'custom/picked']);

  await supabaseAuthService.logout();
  // The first call finds a changed account count and reloads. The reloaded configuration carries
  // the new count, so the second call has nothing to do.
  expect([await endpoint.follow!(), await endpoint.follow!()]).toEqual([true, false]);
  expect(endpoint).toMatchObject({ id: 'custom/picked', apiKey: doubles.gateway.key });
  expect(endpoint.apiKey).not.toBe(accountKey);
  const { model } = buildMemoryOptions().observationalMemory;
  await expect.poll(model).toMatchObject({ apiKey: doubles.gateway.key });

  // Elsewhere the name means nothing, or something else.
  await saveOwn({ baseUrl: 'http://elsewhere.example', chatModel: 'mine' });
  await supabaseAuthService.login(user.email, user.password);
  await endpoint.follow!();
  await supabaseAuthService.logout();
  await endpoint.follow!();
  // The address differs from the one before, so `follow` drops 'picked' and takes the model of the
  // settings.
  expect(endpoint).toMatchObject({ id: 'custom/mine', url: 'http://elsewhere.example/v1' });
  // A sub-agent that begins only now was given the configuration of the run's start.
  const late = buildModelEndpoint(config);
  await saveOwn({ baseUrl: '' });
  await late.follow!();
  expect(late.url).toBe('');
  // The next test reads these same settings and needs a gateway again; 'mine' stays saved for it
  // as well.
  await saveOwn({ baseUrl: doubles.gateway.url });
});

test('a model that the gateway does not know gives way to that of the settings, for later requests as well', async () => {
  const config = { ...(await refreshAgentLlmConfig()), model: 'old' };
  const refused: string[] = [];
  const build = () => buildModelEndpoint(config, async (model) => void refused.push(model));
  const endpoint = build();
  // Words that do not blame the model give undefined, and `onUnknown` is not called.
  expect(await endpoint.replaceModel!('Too many requests')).toBeUndefined();
  expect([await endpoint.replaceModel!("The model 'old' does not exist"), endpoint.id]).toEqual([
    true,
    'custom/mine',
  ]);
  // Nothing is left to switch to, so the result is false, yet 'mine' is still reported to
  // `onUnknown`.
  expect(await endpoint.replaceModel!("The model 'mine' does not exist")).toBe(false);
  const next = build();
  // The new endpoint starts from 'old' again, and `follow` swaps it before any request, without
  // calling `onUnknown`: the list keeps its two entries.
  expect([await next.follow!(), next.id, refused]).toEqual([true, 'custom/mine', ['old', 'mine']]);
});
