// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { VideoInfo } from '../../../common/analysis';
import { installTestBridge } from '../../installTestBridge';
import { useVideoVudeziToolStore } from './useVideoVudeziToolStore';
import { useVudeziRunStore } from './useVudeziRunStore';

// Both stores outlive a test. The resets also raise their counters and drop the progress listener,
// so that an answer still on its way from the test before is ignored.
beforeEach(() => {
  useVudeziRunStore.getState().reset();
  useVideoVudeziToolStore.getState().resetVideo();
});

const request = { videoPath: '/a.mp4', goals: ['full'] as const };
const run = () => useVudeziRunStore.getState();

test('a run that ends before its id is known here has ended all the same; others are not heard', async () => {
  let answer: (id: string) => void = () => {};
  const bridge = installTestBridge({
    'vudezi:start': () =>
      new Promise((resolve) => {
        answer = (sessionId) => resolve({ success: true, mode: 'foreground', sessionId });
      }),
  });
  const fail = (sessionId: string, error: string) =>
    bridge.send('vudezi:onProgress', { sessionId, stage: 'error', progress: 0, message: error, error });
  // Not awaited: the listener is set before the bridge is asked, so both failures arrive while the
  // id is unknown and are kept aside.
  const started = run().start(request);
  fail('other', 'Not mine');
  fail('mine', 'No credit');
  // With the id known, the kept events are played back: "other" is passed over, "mine" ends the
  // run. Without that the status would stay "foreground".
  answer('mine');
  await started;
  expect(run()).toMatchObject({ status: 'error', error: 'No credit' });
});

test('a cancel pressed while a run is being started reaches it', async () => {
  let answer = () => {};
  const bridge = installTestBridge({
    'vudezi:start': () =>
      new Promise((resolve) => {
        answer = () => resolve({ success: true, mode: 'foreground', sessionId: 's' });
      }),
    'vudezi:cancel': { success: true },
  });
  const started = run().start(request);
  // There is no id to send yet, so this only resets the store and raises its turn. Once the answer
  // comes, `start` sees the changed turn and sends the cancel itself.
  await run().cancel();
  expect(run().status).toBe('idle');
  answer();
  await started;
  expect(bridge.asked.at(-1)).toMatchObject(['vudezi:cancel', { sessionId: 's' }]);
  expect(run().status).toBe('idle');
});

test('a film that is still being read takes no place in a run that was started meanwhile', async () => {
  useVideoVudeziToolStore.setState({ videoPath: '/a.mp4' });
  let show = () => {};
  const report = { reportPath: '/r.md', reportUrl: 'http://x', reportMarkdown: '# R', hookFrameUrls: [] };
  const bridge = installTestBridge({
    'vudezi:getReport': { success: true, ...report, videoPath: '/b.mp4' },
    'keyframe:getVideoPreview': () =>
      new Promise((resolve) => {
        show = () => resolve({ success: true, videoInfo: {} as VideoInfo, previewUrl: '' });
      }),
    'file:getAssetServerUrl': { success: true, data: { baseUrl: 'http://x', appDir: '' } },
    'vudezi:start': { success: true, mode: 'foreground', sessionId: 's' },
  });
  const opened = run().loadReportByTaskId('t');
  // The run must start while the film is being read, not before, or the load would not have taken
  // its number yet.
  await vi.waitFor(() => expect(bridge.asked.at(-1)?.[0]).toBe('keyframe:getVideoPreview'));
  // Starting raises the counters of both stores, so the preview released next finds itself
  // outdated and changes neither film nor run.
  await run().start(request);
  show();
  await opened;
  expect(run()).toMatchObject({ status: 'foreground', sessionId: 's' });
  expect(useVideoVudeziToolStore.getState().videoPath).toBe('/a.mp4');
});

test('a report without its film does not stand beside another one', async () => {
  useVideoVudeziToolStore.setState({ videoPath: '/other.mp4' });
  const report = { reportPath: '/r.md', reportUrl: 'http://x', reportMarkdown: '# R', hookFrameUrls: [] };
  installTestBridge({
    'vudezi:getReport': { success: true, ...report, videoPath: '/gone.mp4' },
    'keyframe:getVideoPreview': { success: false, error: 'No such file' },
  });
  // The failed preview is caught and clears the film, as "/other.mp4" does not belong to this
  // report; the report is shown all the same.
  await run().loadReportByTaskId('t');
  expect(run()).toMatchObject({ status: 'done', reportMarkdown: '# R', savedImportTaskId: 't' });
  expect(useVideoVudeziToolStore.getState().videoPath).toBeNull();
});
