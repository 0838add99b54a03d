// @vitest-environment happy-dom
import { act } from 'react';
import { Route, Routes } from 'react-router';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ipcOk } from '../../bridge';
import { makeBrief } from '../../common/breakdown/fixtures';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { EpisodeWorkspace, FileEditor, ProjectPreview, StageEditor, VudeziBriefViewer } from '.';
import type { TextSource } from './documents/TextSource';
import { useTextDocuments } from './documents/useTextDocuments';

const episode = (id: string, episodeNumber: number) => ({
  id,
  episodeNumber,
  title: `Part ${episodeNumber}`,
  status: '',
  workspacePath: `episodes/${id}`,
  updatedAt: '',
});
/**
 * Holds just the fields these tests need; the cast lets it pass for a whole record.
 */
const project = { id: 'p', topic: 'Sea', projectType: 'general' } as ProjectRecord;
const series: ProjectRecord = {
  ...project,
  seriesMode: 'multi',
  episodes: [episode('ep-001', 1), episode('ep-002', 2)],
  activeEpisodeId: 'ep-001',
};

/**
 * The project's folder in memory, from path to content. The file channels of the bridge below read
 * and write it, and it is empty when a test begins.
 */
let files: Record<string, string>;
let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;
/** Without what is kept of unsaved texts, at times of its own. */
const asked = (...channels: string[]) =>
  bridge.asked
    .filter(([channel]) => channels.includes(channel))
    .map(([, payload]) => payload as { path?: string })
    .filter(({ path }) => !path?.startsWith('.drafts/'));
/** As if an editor reported what its user typed. */
const type = (key: string, text: string) =>
  act(async () => useTextDocuments.getState().type({ key } as TextSource, text));
/**
 * The event goes to the window itself, so a shortcut is tried without any editor having the focus.
 */
const press = (key: string) =>
  act(async () => window.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true })));

beforeEach(() => {
  setUiLanguage('en');
  localStorage.clear();
  // The store belongs to the module and outlives a test; without this, text typed in one test
  // would still be there in the next.
  useTextDocuments.setState({ documents: {} });
  files = {};
  bridge = installTestBridge({
    'file:exists': ({ path }) => ipcOk({ exists: path in files }),
    'file:readFile': ({ path }) => ipcOk({ path, content: files[path] ?? '' }),
    'file:save': ({ path, content = '' }) => {
      // Drafts are answered as saved but not kept, so that `files` holds only real saves and can
      // be compared as a whole.
      if (!path.startsWith('.drafts/')) files[path] = content;
      return ipcOk({ path });
    },
    'file:delete': ipcOk({ deleted: true }),
    'project:update': ({ updates }) => ipcOk({ ...useProjectStore.getState().activeProject!, ...updates }),
  });
});
// Relies on each test having set `shown`, as there is nothing else to close.
afterEach(() => shown.close());

/**
 * The second route takes in every other path and draws nothing, so a test can read where a
 * redirect led without that page being built.
 */
const showEpisode = (id: string) =>
  renderForTest(
    <Routes>
      <Route path="/project/:projectId/episodes/:episodeId/canvas" element={<EpisodeWorkspace />} />
      <Route path="*" element={null} />
    </Routes>,
    `/project/p/episodes/${id}/canvas`,
  );

test('an episode that is shown becomes the current one; an unknown one leads to the series', async () => {
  useProjectStore.setState({ activeProject: series });
  shown = await showEpisode('ep-002');
  expect(useProjectStore.getState().activeProject?.activeEpisodeId).toBe('ep-002');
  await shown.close();
  // Ids are compared as written: "ep-2" is not "ep-002", though both seem to mean the second part,
  // so it counts as unknown.
  shown = await showEpisode('ep-2');
  expect(shown.path()).toBe('/project/p/series-overview');
});

test('a missing document is begun on request, and only typed text is saved', async () => {
  useProjectStore.setState({ activeProject: series });
  shown = await showEpisode('ep-001');
  // Neither a file nor typed text exists yet, so the shortcut must not bring a file into being.
  await press('s');
  expect(asked('file:save')).toEqual([]);
  await shown.click(shown.button('Create blank document'));
  expect(files).toEqual({ 'script.md': '# Creative Script\n\n' });
  // Nothing has been typed since the blank document was made, so this press must save nothing. The
  // two saves counted below are the blank document and the typed "# Fog".
  await press('s');
  // The key is made of project, episode and path. Without an episode its middle stays empty, as in
  // "p//a.json" further down.
  await type('p/ep-001/script.md', '# Fog');
  await press('s');
  expect(asked('file:save')).toHaveLength(2);
  expect(asked('file:save')[1]).toMatchObject({ path: 'script.md', episodeId: 'ep-001', content: '# Fog' });
});

test('a stage: saved by hand, and those after it marked when the user wants it', async () => {
  // Looked up at each answer of the bridge, so that a load after the save gets "ready" instead of
  // "stale".
  let status = 'stale';
  const updatedAt = '2026-01-01T00:00:00.000Z';
  bridge.answer({
    'pipeline:getStageDocument': () =>
      ipcOk({
        frontmatter: { stage: 'script', status, source: '', updatedAt },
        content: 'Old',
        raw: '',
      } as never),
    'pipeline:saveStageDocument': ({ stageId }) => {
      status = 'ready';
      return ipcOk({ stageId });
    },
    'pipeline:markDownstreamStale': ipcOk({ markedStale: [] }),
  });
  const editingStage = { stageId: 'script', stageName: 'Script' };
  useProjectStore.setState({ activeProject: project, editingStage });
  shown = await renderForTest(<StageEditor />, '/project/p/stage');
  expect(shown.container.textContent).toContain('Stale');
  await type('p/stage:script', 'New');
  await shown.click(shown.button('Save'));
  expect(asked('pipeline:saveStageDocument')).toEqual([
    { projectId: 'p', stageId: 'script', content: 'New', source: 'manual-edited' },
  ]);
  expect(shown.container.textContent).toContain('Ready');
  // The list below has exactly one entry, which also proves that saving by itself did not mark the
  // later stages.
  await shown.click(shown.button('Mark downstream as stale'));
  expect(asked('pipeline:markDownstreamStale')).toEqual([{ projectId: 'p', fromStageId: 'script' }]);
  // Marking ends the editing too: the path is the project's again and no stage is left in the
  // store.
  expect([shown.path(), useProjectStore.getState().editingStage]).toEqual(['/project/p', null]);
});

/**
 * Puts a file into the store with empty content and shows its page; the text "on disk" is whatever
 * `files` holds for the path.
 */
const openFile = (path: string, kind: string, activeProject = project) => {
  const openedFile = { path, name: path, kind, content: '', savedContent: '' };
  useProjectStore.setState({ activeProject, openedFile });
  return renderForTest(<FileEditor />, '/project/p/file');
};

// Each row gives the button that answers the question, the text the file holds afterwards and
// whether the save succeeds. When it fails, the file keeps "old" and its page must stay open with
// a message.
test.each([
  ['Discard', 'old', true],
  ['Save & Close', 'new', true],
  ['Save & Close', 'old', false],
])('closing a file with unsaved text: %s leaves "%s"', async (answer, text, works) => {
  files['a.json'] = 'old';
  // Takes the place of the answer set before each test, which would have written to `files`.
  if (!works) bridge.answer({ 'file:save': { success: false, error: 'disk full' } });
  shown = await openFile('a.json', 'json');
  await type('p//a.json', 'new');
  await shown.click(shown.button('Close'));
  await shown.click(shown.button(answer));
  expect([files['a.json'], shown.path()]).toEqual([text, works ? '/project/p' : '/project/p/file']);
  if (!works) expect(shown.container.textContent).toContain('Save failed');
});

test('a file that is closed when its slow save is done leaves the one opened meanwhile', async () => {
  // A promise runs its function at once, so `letGo` already holds the real resolver when the next
  // statement is reached. The save then hangs until the test calls it.
  let letGo = () => {};
  const slow = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  bridge.answer({ 'file:save': ({ path }) => slow.then(() => ipcOk({ path })) });
  files = { 'a.json': 'old', 'b.json': 'other' };
  shown = await openFile('a.json', 'json');
  await type('p//a.json', 'new');
  await shown.click(shown.button('Close'));
  await shown.click(shown.button('Save & Close'));
  const next = { path: 'b.json', name: 'b.json', kind: 'json', content: '', savedContent: '' };
  // Another file is opened while the save of the first one still hangs.
  await act(async () => useProjectStore.setState({ openedFile: next }));
  // Only now does the save end. The closing that waited for it must notice that a.json is no
  // longer the open file, and leave both b.json and the path alone.
  await act(async () => letGo());
  expect([useProjectStore.getState().openedFile, shown.path()]).toEqual([next, '/project/p/file']);
});

test('a breakdown names its style in words', async () => {
  const visual = { style: 'chinese-ink', promptAnchor: 'Ink wash' } as const;
  shown = await renderForTest(<VudeziBriefViewer brief={makeBrief({ visual })} />);
  expect(shown.container.textContent).toContain('Chinese ink');
});

test('basic information: a name is needed, and only what changed is sent', async () => {
  shown = await openFile('project-type.config', 'project-config');
  const name = shown.container.querySelector('input')!;
  // Spaces alone are no name: the save is refused with a message, and no update is sent, as the
  // single call expected at the end shows.
  await shown.type(name, '  ');
  await shown.click(shown.button('Save'));
  expect(shown.container.querySelector('[role="alert"]')?.textContent).toBe('Project name is required');
  // This is the name the project already has, so it is no change, and the update below carries the
  // type alone.
  await shown.type(name, 'Sea');
  await shown.click(shown.button('Science / edu'));
  await shown.click(shown.button('Save'));
  expect(asked('project:update')).toEqual([
    expect.objectContaining({ projectId: 'p', updates: { projectType: 'science' } }),
  ]);
});

// Each row gives the fields added to the project, the files that exist and the special types then
// on offer. A breakdown file opens "viral-replicate", a drama profile opens "short-drama", and a
// type the project already has stays on offer without either.
test.each<[string, Partial<ProjectRecord>, string[], string[]]>([
  ['a project', {}, [], []],
  ['one with a breakdown', {}, ['vudezi-brief.json'], ['viral-replicate']],
  ['one made as a drama', { shortDramaProfile: {} as never }, [], ['short-drama']],
  ['one that is that already', { projectType: 'viral-replicate' }, [], ['viral-replicate']],
])('%s can become only what it has the makings of', async (_, fields, present, special) => {
  for (const path of present) files[path] = '{}';
  shown = await openFile('project-type.config', 'project-config', { ...project, ...fields });
  const types = [...shown.container.querySelectorAll<HTMLInputElement>('.basic-info__type')].map(
    ({ value }) => value,
  );
  // Other types are filtered out, so that a row need name only the two that depend on the project.
  expect(types.filter((type) => ['viral-replicate', 'short-drama'].includes(type))).toEqual(special);
});

test('the preview plays the film that was listed last, whichever answer comes last', async () => {
  const list = (name: string) =>
    ipcOk({
      entries: [
        { name, path: `/p/exports/${name}`, isDirectory: false, size: 1, updatedAt: name, createdAt: '' },
      ],
    });
  let letGo = () => {};
  const slow = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // Handed out in the order of asking: the first listing waits for `letGo`, the second answers at
  // once.
  const answers = [async () => slow.then(() => list('old.mp4')), async () => list('new.mp4')];
  bridge.answer({ 'file:readDir': () => answers.shift()!() });
  useProjectStore.setState({ activeProject: project });
  shown = await renderForTest(<ProjectPreview />);
  // Word of a change among the exports makes the preview list them again while its first listing
  // is still pending.
  await act(async () => bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['exports'] }));
  expect(shown.container.querySelector('video')?.src).toContain('new.mp4');
  // The older listing arrives last and must not push the newer film aside.
  await act(async () => letGo());
  expect(shown.container.querySelector('video')?.src).toContain('new.mp4');
});
