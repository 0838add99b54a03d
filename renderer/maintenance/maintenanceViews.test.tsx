// @vitest-environment happy-dom
import { act } from 'react';
import { Link } from 'react-router';
import { expect, test } from 'vitest';
import type { StageThreadEntry } from '../../bridge';
import type { MediaTaskItem } from '../../common/tasks';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useMediaTaskStore, useMemoryStore } from '../stores';
import { LogsView } from './logs/LogsView';
import { ThreadList } from './talks/ThreadList';
import { MediaTasksView } from './tasks/MediaTasksView';

// The tests find cards, buttons and choices by their English texts, so the language is set before
// anything is rendered.
setUiLanguage('en');

/**
 * React listens at the root, so the event has to bubble to reach a handler. The async act lets the
 * updates that follow settle before the next expectation.
 */
const press = (target: Element, key: string) =>
  act(async () =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })),
  );

test('a refused clean-up of logs says why on the card that asked for it', async () => {
  // The refusal repeats the mode it was asked with, so its text shows which request it belongs to.
  installTestBridge({
    'memory:getObservabilityStatus': { success: true, data: { enabled: true } },
    'memory:cleanupSpans': ({ mode }) => ({ success: false, error: `${mode} refused` }),
  });
  const page = await renderForTest(<LogsView showsCleanup={false} />);
  // Reads the refusal on each card, age first and project second; undefined means that the card
  // shows none.
  const problems = () =>
    ['Clean by age', 'Clean by project'].map(
      (card) => /\w+ refused/.exec(page.container.querySelector(`[aria-label="${card}"]`)!.textContent!)?.[0],
    );
  // The clean-ups are started from the store and not by a press, so the cards can learn of the
  // refusal only through shared state.
  const { cleanupSpans } = useMemoryStore.getState();
  await act(() => cleanupSpans({ mode: 'projectAll', projectId: 'p' }));
  expect(problems()).toEqual([undefined, 'projectAll refused']);
  // The second refusal must also clear the first one from the project card.
  await act(() => cleanupSpans({ mode: 'beforeDays', daysAgo: 7 }));
  expect(problems()).toEqual(['beforeDays refused', undefined]);
  await page.close();
});

test('Enter opens no talk that the search has hidden', async () => {
  const bridge = installTestBridge({ 'memory:getMessages': { success: true, data: [] } });
  const thread = (id: string): StageThreadEntry => ({
    id,
    resourceId: 'p',
    title: id,
    createdAt: '2026-01-01',
    updatedAt: '2026-01-01',
    messageCount: 1,
  });
  // The store is filled before the list is rendered, so both talks stand there from the start.
  useMemoryStore.setState({ sessionThreads: [thread('harbour'), thread('lighthouse')] });
  const page = await renderForTest(<ThreadList onRefresh={async () => undefined} />);
  const search = page.container.querySelector('input')!;
  // Sets a mark while both talks are in sight. Had it outlived the search for "light", Enter could
  // still open a hidden talk.
  await press(search, 'ArrowDown');
  await page.type(search, 'light');
  await press(search, 'Enter');
  expect(bridge.asked).toEqual([]);
  // In the reduced list only lighthouse is left to be marked, so Enter now asks once, for its
  // first messages.
  await press(search, 'ArrowDown');
  await press(search, 'Enter');
  expect(bridge.asked).toEqual([['memory:getMessages', { threadId: 'lighthouse', offset: 0 }]]);
  await page.close();
});

test('"View all tasks" shows all of them, whatever the open list was reduced to', async () => {
  // Only multiples of 40 fail, so among the tasks 1 to 40 just t40 does. That makes the filtered
  // list exactly one row long.
  const task = (at: number) =>
    ({
      id: `t${at}`,
      queueType: 'generate-text',
      status: at % 40 === 0 ? 'failed' : 'completed',
      label: `Task ${at}`,
      source: 'canvas',
      createdAt: at,
      updatedAt: at,
      request: {},
    }) as MediaTaskItem;
  const tasks = Array.from({ length: 40 }, (_, at) => task(at + 1));
  installTestBridge({ 'mediaTask:getQueue': { success: true, tasks } });
  // The link carries its wish in the navigation state, not in the path, and the view has to act on
  // it while it is already open.
  const page = await renderForTest(
    <>
      <MediaTasksView />
      <Link to="/" state={{ showsAllProjects: true }} />
    </>,
  );
  const rows = () => page.container.querySelectorAll('.media-task').length;
  const viewAll = () => page.click(page.container.querySelector('a')!);
  // Of 40 tasks the first page shows 30, which leaves 10 for the second.
  await page.click(page.button('Next'));
  expect(rows()).toBe(10);
  // Leads back from the second page to a full first one.
  await viewAll();
  expect(rows()).toBe(30);
  // The list of choices goes by what is typed: "Status: All" becomes "Failed".
  await press(page.container.querySelector('[aria-label="Status"]')!, 'F');
  expect(rows()).toBe(1);
  // This time a filter is in the way instead of a page, and it has to go as well.
  await viewAll();
  expect(rows()).toBe(30);
  await page.close();
  // The store outlives the page, so it is emptied lest these tasks turn up in a later test.
  useMediaTaskStore.setState({ tasks: [], historyTasks: [] });
});
