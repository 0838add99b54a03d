// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import type { EpisodeSummary } from '../../../common/series';
import { installTestBridge } from '../../installTestBridge';
import { useProjectStore } from './useProjectStore';

/**
 * Reads the state anew at each call; a snapshot kept in a variable would still show the values
 * from before a verb ran.
 */
const store = () => useProjectStore.getState();
const episode = (id: string) => ({ id, episodeNumber: 1, title: id }) as EpisodeSummary;
const project = (id: string, more: Partial<ProjectRecord> = {}): ProjectRecord => ({
  id,
  slug: id,
  topic: id,
  projectType: 'general',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  currentStep: '',
  status: 'active',
  pipeline: [],
  ...more,
});
const noSpec = { success: false as const, error: 'none' };

// The second argument replaces the state instead of merging into it, so no fact set by one test
// reaches the next.
beforeEach(() => useProjectStore.setState(useProjectStore.getInitialState(), true));

test('a series opens with its first episode, which is not stored', async () => {
  const bridge = installTestBridge({
    'project:open': ipcOk(project('s', { episodes: [episode('ep-001'), episode('ep-002')] })),
    'visual-spec:read': noSpec,
  });
  // Both values differ from what is expected after the opening. The mode would be 'chat' from the
  // start, and the check below would prove nothing without this.
  store().setRightPanelMode('node-tree');
  store().setOpenedFile({ path: 'script.md', name: '', kind: 'markdown', content: '', savedContent: '' });
  // The stored record names no active episode, so the first of the two is taken.
  expect((await store().openProject('s')).activeEpisodeId).toBe('ep-001');
  expect(store()).toMatchObject({ activeProject: { id: 's' }, visualSpec: null, rightPanelMode: 'chat' });
  expect(store().openedFile).toBeNull();
  // The whole list of calls is compared: a project:update among them would mean that the chosen
  // episode had been stored.
  expect(bridge.asked.map(([channel]) => channel)).toEqual(['project:open', 'visual-spec:read']);
});

const scope = (status: string, error?: string) => ({ scopeKey: 'project', status, error });

// A report is nothing, a single scope, or a map of scopes by key. With no failed scope the
// bridge's own 'cannot open' remains the reason; in the map, the failed episode is found behind
// the completed project.
test.each([
  ['no composition', ipcOk(null), 'cannot open'],
  ['a composition that was brought up to date', ipcOk(scope('completed')), 'cannot open'],
  ['one that could not be', ipcOk(scope('failed', 'lint says no')), 'lint says no'],
  [
    'one that could not be last year',
    ipcOk({ ...scope('failed', 'long since no matter'), completedAt: '2020-01-01T00:00:00.000Z' }),
    'cannot open',
  ],
  [
    'an episode whose composition could not be',
    ipcOk({ scopes: { project: scope('completed'), 'episode:ep-001': scope('failed', 'no page') } }),
    'no page',
  ],
])('a project that does not open says why: %s', async (_, report, reason) => {
  installTestBridge({
    'project:open': { success: false, error: 'cannot open' },
    'project:getMigrationStatus': report as never,
  });
  const before = project('before');
  store().setActiveProject(before);
  await expect(store().openProject('p')).rejects.toThrow(reason);
  // Compared by identity: a failed opening leaves the very record that was open before.
  expect(store().activeProject).toBe(before);
});

test('a changed project shows wherever the window holds it', async () => {
  const [a, b] = [project('a'), project('b')];
  useProjectStore.setState({ activeProject: a, projectList: [a, b] });
  const bridge = installTestBridge({
    'project:update': ({ projectId, updates }) => ipcOk({ ...project(projectId), ...updates }),
    'project:list': ipcOk([project('b', { topic: 'B' }), a]),
  });
  // The blanks around the name are cut off, and the one answer has to reach both the open project
  // and its entry in the list.
  await store().setProjectChatModel('a', '  m1 ');
  expect(store().activeProject?.chatModel).toBe('m1');
  expect(store().projectList.map(({ chatModel }) => chatModel)).toEqual(['m1', undefined]);

  // Whatever is open by the time a change is sent, it is a change of the project it names.
  await store().setProjectType('b', 'science');
  expect(bridge.asked.at(-1)).toEqual([
    'project:update',
    { projectId: 'b', updates: { projectType: 'science' } },
  ]);
  expect(store().projectList.map(({ projectType }) => projectType)).toEqual(['general', 'science']);

  // None of these three reaches the bridge: a blank model name, an episode for a project that has
  // none, and a new episode outside a series. The count therefore stays at the two updates made
  // above.
  await store().setProjectChatModel('a', '  ');
  await store().setActiveEpisodeId('a', 'ep-001');
  await expect(store().addEpisode('b', 'T')).rejects.toThrow('notSeriesProject');
  expect(bridge.asked).toHaveLength(2);

  // The answer to project:list puts b first, so finding 'B' at index 0 shows that the list was
  // read again, while a stays open.
  await store().renameProject('b', 'b', 'B');
  expect(store().projectList[0]?.topic).toBe('B');
  expect(store().activeProject?.id).toBe('a');
});

test('a project that was made is answered although the list cannot be read', async () => {
  // Just the creation has an answer here, so reading the list afterwards fails; that must not turn
  // a project already made into an error.
  const bridge = installTestBridge({ 'project:create': ipcOk(project('new')) });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await expect(store().createProject({ topic: 'T', projectType: undefined })).resolves.toMatchObject({
    id: 'new',
  });
  // An undefined type is sent as 'general', and the pipeline kind is filled in.
  expect(bridge.asked[0]?.[1]).toEqual({ topic: 'T', pipelineKind: 'video', projectType: 'general' });
});

test('a picked file is copied where it lies: no page holds a film of many gigabytes', async () => {
  // Both uploads are refused, which is enough: what matters is the request each one sends, and
  // that the refusal reaches the caller.
  const bridge = installTestBridge({ 'asset:upload': { success: false, error: 'full' } });
  const film = new File(['x'], 'film.mov');
  appBridge.file.getPathForFile = (file) => (file === film ? '/films/film.mov' : '');
  await expect(store().uploadProjectAsset('p', film, 'a.mov')).rejects.toThrow('full');
  await expect(store().uploadProjectAsset('p', new File(['x'], 'pasted'), 'b.png')).rejects.toThrow('full');
  // The film has a path and goes as sourcePath without its bytes. The pasted file has none, so its
  // content is sent: 120 is the code of 'x'.
  expect(bridge.asked.map(([, ask]) => ask)).toEqual([
    { projectId: 'p', fileName: 'a.mov', sourcePath: '/films/film.mov' },
    { projectId: 'p', fileName: 'b.png', data: new Uint8Array([120]) },
  ]);
});

test('a refused deletion changes nothing; a done one closes the project and forgets its chats', async () => {
  // The slug differs from the id so that a mix-up shows: project:delete wants both, the deletion
  // of the chats wants the id.
  const open = project('p', { slug: 'film' });
  useProjectStore.setState({ activeProject: open, projectList: [open] });
  const bridge = installTestBridge({ 'project:delete': { success: false, error: 'busy' } });
  await expect(store().deleteProject(open, true)).rejects.toThrow('busy');
  expect(store().activeProject).toBe(open);

  bridge.answer({
    'project:delete': ipcOk({ projectId: 'p' }),
    'memory:deleteProject': ipcOk({ success: true, deletedThreads: 0, deletedSessions: 0 }),
    'project:list': ipcOk([]),
  });
  // Emptied in place, so that the refused attempt is not counted among the calls compared below.
  bridge.asked.length = 0;
  await expect(store().deleteProject(open, false)).resolves.toBe(true);
  expect(store()).toMatchObject({ activeProject: null, projectList: [] });
  // The order matters too: the chats go after the project is deleted, and the list is read last.
  expect(bridge.asked).toEqual([
    ['project:delete', { id: 'p', projectId: 'film', permanent: false }],
    ['memory:deleteProject', { projectId: 'p' }],
    ['project:list', {}],
  ]);
});

test('a list that was asked for before a deletion does not bring the project back', async () => {
  const [a, b] = [project('a'), project('b')];
  useProjectStore.setState({ projectList: [a, b] });
  let finishOld = () => {};
  const bridge = installTestBridge({
    'project:delete': ipcOk({ projectId: 'a' }),
    'memory:deleteProject': ipcOk({ success: true, deletedThreads: 0, deletedSessions: 0 }),
    'project:list': async () => {
      // Holds the old answer, which still contains a, until the test lets it go.
      await new Promise<void>((resolve) => {
        finishOld = resolve;
      });
      return ipcOk([a, b]);
    },
  });
  // Has to be under way before the answer is exchanged; otherwise it would get the new list as
  // well and there would be no race.
  const old = store().loadProjects();
  bridge.answer({ 'project:list': ipcOk([b]) });
  await store().deleteProject(a, false);
  // The stale answer arrives after the deletion is done, and must be dropped.
  finishOld();
  await old;
  expect(store().projectList).toEqual([b]);
});

test('of two banner requests the later one counts, whichever answers first', async () => {
  const answers: ((id: string) => void)[] = [];
  installTestBridge({
    'homeBanner:getActive': () =>
      new Promise((resolve) => answers.push((id) => resolve(ipcOk([{ id }]) as never))),
  });
  // Both are started before either is answered; the resolvers lie in answers in the order of the
  // requests.
  const requests = [store().loadHomeBanners(), store().loadHomeBanners()];
  answers[1]?.('new');
  await requests[1];
  answers[0]?.('old');
  await requests[0];
  expect(store().homeBanners.map(({ id }) => id)).toEqual(['new']);
});

test('the layout and the list are kept, once for many changes; the open project is not', () => {
  // Writing to the storage waits for a timer, so the test decides when it happens.
  vi.useFakeTimers();
  localStorage.clear();
  const kept = () => JSON.parse(localStorage.getItem('tessaloom-projects') ?? 'null')?.state;
  useProjectStore.setState({ activeProject: project('p'), projectList: [project('p')] });
  // Ends at 1000, yet 600 is kept: widths are held within limits, just as the 100 for the left
  // sidebar becomes 180.
  for (let width = 300; width <= 1000; width += 10) store().setRightPanelWidth(width);
  store().setLeftSidebarWidth(100);
  // After all these changes nothing is written until the timer runs.
  expect(kept()).toBeUndefined();
  vi.runAllTimers();
  expect(kept()).toMatchObject({ rightPanelWidth: 600, leftSidebarWidth: 180, projectList: [{ id: 'p' }] });
  expect(kept().activeProject).toBeUndefined();

  localStorage.clear();
  // The dialog flag is not among the kept facts, so changing it must leave the cleared storage
  // empty.
  store().setShowCreateDialog(true);
  vi.runAllTimers();
  expect(kept()).toBeUndefined();
  vi.useRealTimers();
});

test('a window that has changed nothing does not write over what another one keeps', async () => {
  vi.useFakeTimers();
  // Plays the other window by writing to the shared storage directly, past this store.
  const keep = (rightPanelWidth: number) =>
    localStorage.setItem('tessaloom-projects', JSON.stringify({ state: { rightPanelWidth }, version: 0 }));
  // Brings store and storage to the same 300 first, so that the 500 written next is known to the
  // storage alone.
  store().setRightPanelWidth(300);
  vi.runAllTimers();
  await useProjectStore.persist.rehydrate();
  keep(500);
  // Sets a fact that is not kept. Were the layout written along with it, this window's 300 would
  // replace the 500.
  store().setShowCreateDialog(true);
  vi.runAllTimers();
  expect(localStorage.getItem('tessaloom-projects')).toContain('500');
  vi.useRealTimers();
});
