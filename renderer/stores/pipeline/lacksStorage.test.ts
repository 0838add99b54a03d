// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { lacksStorage } from './lacksStorage';

// Each row holds a node type, its extra data and the answer expected while the storage connection
// fails. A cloned voice counts only until its resultAudioPath is there. The video is not counted
// although it has a picture of its own, since lacksStorage looks at digitalHuman and aiVoiceClone
// nodes alone.
test.each<[string, string, object, boolean]>([
  ['somebody talks', 'digitalHuman', {}, true],
  ['a cloned voice speaks', 'aiVoiceClone', { prompt: 'Hello' }, true],
  ['a cloned voice was made', 'aiVoiceClone', { prompt: 'Hello', resultAudioPath: 'asset://p/a.mp3' }, false],
  [
    'a video starts from a picture',
    'aiVideo',
    { prompt: 'Sea', sourceImageUrls: ['asset://p/a.png'] },
    false,
  ],
])('where %s, cloud storage is missed', async (_, type, data, isMissed) => {
  const nodes = [{ id: 'a', type, data: { status: 'done', ...data } }];
  const bridge = installTestBridge({
    'oss:testConnection': { success: false, message: 'signed out' },
    'file:open': ipcOk({ path: '', content: JSON.stringify({ nodes, edges: [] }) }),
  });
  const place = { scope: 'single', projectId: 'p' } as const;
  expect(await lacksStorage(place)).toBe(isMissed);
  // The canvas stays the same and only the connection now succeeds, so even the rows that were
  // true must turn false.
  bridge.answer({ 'oss:testConnection': { success: true, message: '' } });
  expect(await lacksStorage(place)).toBe(false);
});
