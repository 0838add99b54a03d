// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { losesFirstFrames } from './losesFirstFrames';

const film = {
  prompt: 'Sea',
  sourceImageUrls: ['asset://p/images/a.png'],
  resultVideoUrl: 'asset://p/a.mp4',
};

// The picture is at stake only while the film has to be made. Words "Sea" in madeFrom against the
// prompt "Lake" make a finished film outdated, whereas an empty prompt keeps even a film without a
// video from counting.
test.each<[string, object, boolean]>([
  ['is made', {}, false],
  ['is made and has other words now', { prompt: 'Lake', madeFrom: { words: 'Sea' } }, true],
  ['is set back', { status: 'idle' }, true],
  ['is to be made', { resultVideoUrl: '' }, true],
  ['has no words yet', { resultVideoUrl: '', prompt: '' }, false],
])('without the cloud storage a film that %s loses its picture: %o %s', async (_, change, isLost) => {
  const data = { status: 'done', ...film, ...change };
  // Without edges, only the picture in sourceImageUrls can make the answer true.
  const content = JSON.stringify({ nodes: [{ id: 'film', type: 'aiVideo', data }], edges: [] });
  installTestBridge({
    'oss:testConnection': { success: false, message: 'signed out' },
    'file:open': ipcOk({ path: '', content }),
  });
  expect(await losesFirstFrames({ scope: 'single', projectId: 'p' })).toBe(isLost);
});
