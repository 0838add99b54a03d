import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppSettings } from '../../common/settings';
import { ask } from '../../tests/askAsWindow';
import { type Doubles, gate, startDoubles } from '../../tests/doubles';
import { supabaseAuthService } from '../account';
import { buildMemoryOptions } from '../memory';
import { registerSettingsHandlers } from '../settings';
import { refreshObserverModel } from './llmConfig';

let doubles: Doubles;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
});
afterAll(() => doubles.stop());

test('who saves the settings does not wait for a silent account service; its models count once it answers', async () => {
  const { opened, open } = gate();
  const json = { apiKey: doubles.gateway.key, baseUrl: doubles.gateway.url };
  doubles.hosted.answer({ path: '/functions/v1/newapi-credentials' }, { delay: opened, json });
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  registerSettingsHandlers(refreshObserverModel);
  const { model } = buildMemoryOptions().observationalMemory;

  const newApi = { chatModel: 'mine', accountModels: { chatModel: 'theirs' } };
  const saved = await ask('settings:save', { settings: { newApi } as AppSettings });
  expect([saved.success, model()]).toEqual([true, 'custom/mine']);
  open();
  await expect.poll(model).toBe('custom/theirs');
});
