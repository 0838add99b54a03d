// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { CollectJobProgress, CollectJobResult, XhsNote } from '../../../common/collectors';
import { installTestBridge } from '../../installTestBridge';
import { estimateProgressPercent, formatCollectProgress, postStates } from './collectProgress';
import { useXhsDownloadStore } from './collectStores';
import { COLLECT_TABS } from './collectTabs';

/**
 * Only the fields that this test needs; the cast covers the rest.
 */
const note = (noteId: string) => ({ noteId, title: noteId, author: 'Ann' }) as XhsNote;
const progress = (fields: Partial<CollectJobProgress>): CollectJobProgress => ({
  jobId: 'j1',
  phase: 'downloading',
  current: 1,
  total: 3,
  success: 0,
  failed: 0,
  ...fields,
});

test('a job that has ended before its id is known is told; what it lacks stays chosen', async () => {
  // One post for each outcome: `a` is downloaded, `b` has failed, and `c` is in neither list. `d`
  // is deselected before the start.
  const result: CollectJobResult = {
    success: false,
    downloaded: [{ noteId: 'a', title: 'a', paths: ['/x/a.jpg'] }],
    failed: [{ noteId: 'b', error: 'image: HTTP 403' }],
    skipped: 0,
  };
  const bridge = installTestBridge({
    'xhs-download:collect': ipcOk({ notes: ['a', 'b', 'c', 'd'].map(note) }),
    'file:pickDirectory': ipcOk({ path: '/x' }),
    'xhs-download:start': () => {
      // Both events are sent before the handler returns the job id, so the store has to keep them
      // and apply them afterwards.
      bridge.send('xhs-download:onProgress', progress({ phase: 'error', current: 3, soFar: result }));
      bridge.send('xhs-download:onComplete', { jobId: 'j1', result });
      return ipcOk({ jobId: 'j1' });
    },
  });
  // The getter itself, not a snapshot: each `store()` reads the state as it is after the step
  // before.
  const store = useXhsDownloadStore.getState;
  await store().collect();
  store().toggleItem('d');
  await store().startDownload();
  const { status, job, selectedIds } = store();
  // One downloaded post is enough for `done` although `success` is false. `a` leaves the
  // selection, `b` and `c` stay for another try.
  expect([status, [...selectedIds]]).toEqual(['done', ['b', 'c']]);
  const states = [...postStates('xhs', job!)].map(([id, { is }]) => [id, is]);
  // `c` counts as skipped because the last phase was `error` and no failure concerned the whole
  // job. `d` was never part of it and has no entry.
  expect(states).toEqual([
    ['a', 'done'],
    ['b', 'failed'],
    ['c', 'skipped'],
  ]);
});

const typed = { links: '', profile: '', keyword: '', album: '', mix: '', folder: '', live: '' };
const post = 'https://www.douyin.com/video/1';

// Each row fills only the field its tab reads. The blanks around `73` must be trimmed, and
// `user-collects` needs no input.
test.each([
  ['mix', { mix: post }, { mode: 'mix', mixUrl: post, awemeUrl: post }],
  ['user-posted', { profile: 'MS4w' }, { mode: 'user-posted', secUserId: 'MS4w' }],
  ['comments', { links: ' 73 ' }, { mode: 'comments', awemeUrl: '73' }],
  ['live', { live: '42' }, { mode: 'live', webRid: '42', liveUrl: '42' }],
  ['user-collects', {}, { mode: 'user-collects' }],
])('what is asked for on the tab "%s"', (tab, input, request) => {
  const found = COLLECT_TABS.douyin.find(({ id }) => id === tab);
  expect(found?.request({ ...typed, ...input })).toEqual(request);
});

// Collecting counts half a post: (1 - 0.5) / 5 is 10. Downloading counts finished posts plus the
// weight of the step: (1 + 0.38) / 3 is 46 and (2 + 0.82) / 3 is 94. A label without a known step
// weighs 0.2, so 0.2 / 4 gives 5.
test.each([
  [{ phase: 'collecting', current: 0, total: 1 }, undefined],
  [{ phase: 'collecting', current: 1, total: 5 }, 10],
  [{ current: 1, total: 4, label: 'Sea' }, 5],
  [{ current: 2, total: 3, label: 'Sea P1 — 下载视频流' }, 46],
  [{ current: 3, total: 3, label: 'Sea P1 — 合并音视频' }, 94],
  [{ phase: 'recording', current: 4, total: 4 }, undefined],
] as const)('%j is %s percent of the way', (fields, percent) => {
  expect(estimateProgressPercent(progress(fields))).toBe(percent);
});

test('steps have their names in the language of the window', () => {
  // Only the step at the end is translated; the title before it stays as it came.
  const label = 'Sea P1 — 下载音轨';
  expect(formatCollectProgress(progress({ current: 2, label }))).toBe('Downloading 2/3: Sea P1 — sound');
});
