// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProjectRecord } from '../../../common/project';
import { buildEpisodeSummaries } from '../../../common/series';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useAgentStatusStore, useMediaTaskStore, useProjectStore } from '../../stores';
import { StatusBar } from './StatusBar';

/**
 * Without a zone the string is read as local time, so the clock label says 12:00 wherever the
 * tests run.
 */
const START = Date.parse('2026-01-01T12:00:00');
/**
 * The last update lies 65 seconds after the start, which an ended task shows as 1m05s. The cast
 * lets a test name just the fields it cares about.
 */
const task = (id: string, status: MediaTaskItem['status'], more: Partial<MediaTaskItem> = {}) =>
  ({
    id,
    status,
    label: `Task ${id}`,
    createdAt: START,
    updatedAt: START + 65_000,
    ...more,
  }) as MediaTaskItem;

let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;
/**
 * Sends the queue as an event from the bridge; act lets React finish drawing before the next
 * expectation.
 */
const push = (...tasks: MediaTaskItem[]) =>
  act(async () => bridge.send('mediaTask:onQueueUpdated', { tasks }));
const text = () => shown.container.textContent;

beforeEach(async () => {
  // The clock stands 9 seconds after START, so a running task begins at "9s". It must be faked
  // before the rendering, or the one-second interval would run on real time.
  vi.useFakeTimers({ now: START + 9000 });
  setUiLanguage('en');
  // The stores belong to the module and outlive a test, so the tasks and the open panel of the one
  // before are cleared here.
  useMediaTaskStore.setState({ tasks: [], historyTasks: [] });
  useProjectStore.getState().setMediaTaskHistoryVisible(false);
  // Installed before the rendering, because StatusBar subscribes and asks for the queue as soon as
  // it is mounted.
  bridge = installTestBridge({
    'mediaTask:getQueue': { success: true, tasks: [] },
    'agent:getStatus': {
      success: true,
      data: { runningCount: 0, runningAgents: [], recentCompletions: [] },
    },
  });
  shown = await renderForTest(<StatusBar />);
});
afterEach(async () => {
  // Unmounting comes first, while the fake clock is still in place, so that an interval is cleared
  // on the clock that started it.
  await shown.close();
  vi.useRealTimers();
});

test('running tasks are counted, and their time goes on', async () => {
  await shown.click(shown.button('View task history'));
  expect(text()).toContain('No tasks yet');
  await push(task('1', 'queued'), task('2', 'generating'));
  expect(text()).toContain('Video: 2 tasks');
  expect(text()).toContain('9s · 12:00');
  // Moves Date.now() along with the timers: 9 + 2 seconds make the 11 expected next.
  await act(async () => vi.advanceTimersByTime(2000));
  expect(text()).toContain('11s · 12:00');
  await push(task('1', 'completed'), task('2', 'failed', { error: 'No credit' }));
  // Once ended, a task is measured to its updatedAt and no longer to the clock, hence 65 seconds
  // and not 11.
  expect(text()).toContain('1m05s · 12:00');
  expect(text()).toContain('No credit');
  // With no active task left the interval has to be gone, or the bar would be redrawn for nothing.
  expect(vi.getTimerCount()).toBe(0);
});

test('films have one label, so their rows name the episode', async () => {
  const episodes = buildEpisodeSummaries(2, 'short-drama', undefined, '');
  useProjectStore.setState({ projectList: [{ id: 'p1', topic: 'Harbour', episodes } as ProjectRecord] });
  await shown.click(shown.button('View task history'));
  await push(task('1', 'completed', { projectId: 'p1', request: { episodeId: 'ep-002' } }));
  // Episode number 2, its title EP02, then the topic of the project, as useTaskPlace joins them.
  expect(text()).toContain('2 EP02 · Harbour');
});

test('what a tool has made is called by the tool, in the language of the window', async () => {
  await shown.click(shown.button('View task history'));
  // The label is stored as the Chinese title of a tool; taskName finds the tool by it and gives
  // the title in English.
  await push(task('1', 'completed', { label: '口播视频生成' }));
  expect(text()).toContain('Lip Sync Video');
});

test('a deleted task goes, a refused deletion leaves it', async () => {
  await push(task('1', 'completed'));
  await shown.click(shown.button('View task history'));
  const remove = async () => {
    await shown.click(shown.container.querySelector<HTMLElement>('[aria-label="Delete"]')!);
    // The confirming button is looked for in the whole document, not just in the rendered
    // container.
    await shown.click(document.querySelector<HTMLElement>('.tl-button--danger')!);
  };
  // removeTask touches the history only after deleteTask has succeeded, so a refusal must leave
  // the row.
  bridge.answer({ 'mediaTask:deleteTask': { success: false } });
  await remove();
  expect(text()).toContain('Task 1');
  // The queue tells of no change when its last task goes.
  bridge.answer({ 'mediaTask:deleteTask': { success: true } });
  await remove();
  expect(text()).toContain('No tasks yet');
});

test('two quick clicks on the version ask once, and open what was found', async () => {
  const update = { currentVersion: '0.12.5', latestVersion: '0.13.0', policy: 'recommend' as const };
  const links = { releaseNotes: '', downloadUrl: '', feedUrl: '', cooldownHours: 24 };
  bridge.answer({ 'updater:version-check': { success: true, data: { ...update, ...links } } });
  const version = shown.button('v0.12.5');
  // Both clicks fall into one act, with no drawing between them. The disabled look of a later
  // drawing could not stop the second; the ref in VersionButton does.
  await act(async () => {
    version.click();
    version.click();
  });
  expect(bridge.asked.filter(([channel]) => channel === 'updater:version-check')).toHaveLength(1);
  expect(useProjectStore.getState()).toMatchObject({ showUpdateDialog: true, latestVersion: '0.13.0' });
});

test('why an agent failed is said in the words of the user', async () => {
  // The bar is already drawn in English here, so this also has it follow a change of language.
  setUiLanguage('zh');
  const message = 'Model gateway sent an unreadable answer';
  const failed = { agentId: 'supervisor', status: 'error', message, timestamp: '' } as const;
  await act(async () => useAgentStatusStore.setState({ recentCompletions: [failed] }));
  expect(text()).toContain('服务的回答无法识别');
  expect(text()).not.toContain(message);
});
