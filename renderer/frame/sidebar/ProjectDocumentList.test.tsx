// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { invalidateMarkdownDocumentCache, textKey, useProjectStore, useUnsavedTexts } from '../../stores';
import { ProjectDocumentList } from './ProjectDocumentList';

/**
 * The project folder of these tests, from path to content. The keys feed the listing and the
 * contents feed the file reads. Only notes.md carries a title in its frontmatter; the others are
 * named by their paths.
 */
const files: Record<string, string> = {
  'notes.md': '---\ntitle: My storyboard notes\n---\n',
  'script-2.md': '',
  'topic.md': '',
};
const updatedAt = '2026-01-01T00:00:00.000Z';
const listing = () =>
  ipcOk({
    documents: Object.keys(files).map((relativePath) => ({ relativePath, updatedAt })),
    fileTimestamps: {},
  });

/**
 * Each test must assign this, since the clean-up closes it.
 */
let shown: Awaited<ReturnType<typeof renderForTest>>;
let bridge: ReturnType<typeof installTestBridge>;
const project = { id: 'p', topic: 'Sea', projectType: 'general' } as ProjectRecord;
/**
 * How often the list has been asked for since the bridge was installed. It is a running total, so
 * the expected numbers grow within a test.
 */
const listed = () => bridge.asked.filter(([channel]) => channel === 'file:listMarkdownDocuments').length;
/**
 * The specs group comes first, so for a general project index 1 is the outputs group. The first
 * child of a row is its name, which keeps the time and the unsaved mark out of the text. Without a
 * second group the result is an empty list.
 */
const outputs = () =>
  [
    ...(shown.container.querySelectorAll('.project-documents__group')[1]?.querySelectorAll('.sidebar-row') ??
      []),
  ].map((row) => row.firstChild?.textContent);

const row = (name: string) =>
  [...shown.container.querySelectorAll<HTMLElement>('.sidebar-row')].find(
    ({ firstChild }) => firstChild?.textContent === name,
  )!;

beforeEach(() => {
  // Must come before the render, so that timers set by the components are under the test's
  // control.
  vi.useFakeTimers();
  // Rows out of sight are not drawn, and a test has no layout.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(800);
  setUiLanguage('en');
  invalidateMarkdownDocumentCache();
  // The store is shared by the whole module, so what one test changed is set back before the next.
  useProjectStore.setState({ activeProject: project, sidebarCollapsed: false, openedFile: null });
  bridge = installTestBridge({
    'file:listMarkdownDocuments': listing,
    'file:readFile': ({ path }) => ipcOk({ path, content: files[path] ?? '' }),
  });
});
afterEach(async () => {
  await shown.close();
  vi.useRealTimers();
});

test('documents stand in the order of production, under their titles', async () => {
  shown = await renderForTest(<ProjectDocumentList />);
  // The listing gives notes.md first and topic.md last, so this order can only come from the sort.
  expect(outputs()).toEqual(['Topic Plan', 'Creative Script-2', 'My storyboard notes']);
  await shown.click(row('My storyboard notes'));
  expect(shown.path()).toBe('/project/p/file?path=notes.md');
  expect(useProjectStore.getState().openedFile).toMatchObject({
    kind: 'markdown',
    name: 'My storyboard notes',
  });
});

test('of thousands of documents those in sight are drawn', async () => {
  const documents = Array.from({ length: 5000 }, (_, index) => ({ relativePath: `${index}.md`, updatedAt }));
  bridge.answer({ 'file:listMarkdownDocuments': ipcOk({ documents, fileTimestamps: {} }) });
  shown = await renderForTest(<ProjectDocumentList />);
  // At a height of 800 and 32 for each row, 25 rows fit. The bounds leave room for a few drawn
  // beyond the edge.
  expect(outputs().length).toBeGreaterThan(20);
  expect(outputs().length).toBeLessThan(40);
});

test('unsaved text whose file is gone stays within reach', async () => {
  // The listing has no script.md, so only this key can bring up its row. The failing read below
  // shows that opening it does not depend on the file.
  useUnsavedTexts.setState({ keys: [textKey({ projectId: 'p', path: 'script.md' })] });
  // Registered before the first assertion, so the keys are cleared even if the test fails.
  onTestFinished(() => void useUnsavedTexts.setState({ keys: [] }));
  bridge.answer({ 'file:readFile': ipcFail('ENOENT') });
  shown = await renderForTest(<ProjectDocumentList />);
  await shown.click(row('Creative Script'));
  expect(useProjectStore.getState().openedFile?.path).toBe('script.md');
});

test('a burst of changes costs one request, and a folded list none until it is opened', async () => {
  shown = await renderForTest(<ProjectDocumentList />);
  const change = () =>
    act(async () => bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['documents'] }));
  // Ten changes at steps of 50 ms take 500 ms, and the count stays at the 1 of the first load. The
  // 600 ms of quiet that follow let a single request through.
  for (let time = 0; time < 10; time += 1) {
    await change();
    await act(async () => vi.advanceTimersByTime(50));
  }
  expect(listed()).toBe(1);
  await act(async () => vi.advanceTimersByTime(600));
  expect(listed()).toBe(2);

  // The first click folds the list, and a change then brings no request even after 5000 ms. The
  // second click unfolds it and asks at once, with no timer moved on.
  await shown.click(shown.button('Documents'));
  await change();
  await act(async () => vi.advanceTimersByTime(5000));
  expect(listed()).toBe(2);
  await shown.click(shown.button('Documents'));
  expect(listed()).toBe(3);
});

test('a series has its documents in its episodes', async () => {
  // One episode is enough to make this general project a series. The outputs group is then left
  // out and only the specs remain.
  const episodes = [{ id: 'ep-001' }] as ProjectRecord['episodes'];
  useProjectStore.setState({ activeProject: { ...project, episodes } });
  shown = await renderForTest(<ProjectDocumentList />);
  expect(shown.container.querySelectorAll('.project-documents__group')).toHaveLength(1);
});
