// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { AppSettings } from '../../../common/settings';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { useSettingsStore } from '../settings/useSettingsStore';
import { notifyTaskStatus } from './notifyTaskStatus';

test('each step of a task is told once, and what was done before the window opened is not', () => {
  vi.stubGlobal('Notification', { permission: 'granted' });
  onTestFinished(() => void vi.unstubAllGlobals());
  const bridge = installTestBridge({ 'notification:show': ipcOk(undefined) as never });
  const setEnabled = (enabled: boolean) =>
    useSettingsStore.setState({ settings: { notifications: { enabled } } as AppSettings });
  // Subscribing takes the start time that later events are measured against, so it comes before
  // the first `tell`. The function it returns unsubscribes when the test ends.
  onTestFinished(notifyTaskStatus());
  // One millisecond ahead keeps a task from counting as older than the start; passing `undefined`
  // picks this default too.
  const tell = (id: string, status: MediaTaskItem['status'], updatedAt = Date.now() + 1, error?: string) =>
    bridge.send('mediaTask:onQueueUpdated', {
      tasks: [{ id, status, updatedAt, label: id, error } as MediaTaskItem],
    });
  setEnabled(true);
  // Stamped 1, far before the start, so it is skipped although notices are on.
  tell('old', 'completed', 1);
  // Four events give two notices: the second `queued` repeats the key `new:queued`, and
  // `generating` is remembered but never shown.
  for (const status of ['queued', 'queued', 'generating', 'completed'] as const) tell('new', status);
  expect(bridge.asked.map(([, notice]) => (notice as { body: string }).body)).toEqual([
    expect.stringContaining('new'),
    expect.stringContaining('new'),
  ]);
  // The key `quiet:completed` is remembered even while notices are off, so the same event stays
  // silent after they are back on.
  setEnabled(false);
  tell('quiet', 'completed');
  setEnabled(true);
  tell('quiet', 'completed');
  expect(bridge.asked).toHaveLength(2);
  tell('refused', 'failed', undefined, 'New API TTS failed (HTTP 400): No such voice');
  // The lookahead rejects a body with "New API" anywhere in it, while the service's own reason has
  // to remain.
  expect(bridge.asked.at(-1)).toMatchObject([
    'notification:show',
    { body: expect.stringMatching(/^(?!.*New API).*No such voice/) },
  ]);
});

test('the notice of a finished breakdown leads to its report', () => {
  vi.stubGlobal('Notification', { permission: 'granted' });
  onTestFinished(() => void vi.unstubAllGlobals());
  const bridge = installTestBridge({ 'notification:show': ipcOk(undefined) as never });
  useSettingsStore.setState({ settings: { notifications: { enabled: true } } as AppSettings });
  onTestFinished(notifyTaskStatus());
  // `reportOf` needs both this queue type and the status `completed`.
  const task = {
    id: 't',
    queueType: 'video-vudezi',
    status: 'completed',
    updatedAt: Date.now() + 1,
    label: '',
  };
  bridge.send('mediaTask:onQueueUpdated', { tasks: [task as MediaTaskItem] });
  expect(bridge.asked).toMatchObject([['notification:show', { reportOf: 't' }]]);
});
