// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { useToastStore } from '../widgets';
import { ProjectGrid } from './ProjectGrid';
import { useGoHome, useOpenProject } from './useOpenProject';

/**
 * Filled anew by each render of Opener. Read it through the variable after an act, since a copy
 * taken earlier would keep the old openingId.
 */
let view: ReturnType<typeof useOpenProject>;
let goHome: () => void;
function Opener() {
  goHome = useGoHome();
  view = useOpenProject();
  return null;
}

test('a slow project does not take the window from the one asked for after it', async () => {
  let finishSlow = () => {};
  const slow = new Promise<void>((resolve) => {
    finishSlow = resolve;
  });
  const bridge = installTestBridge({
    'project:open': async ({ projectId }) => {
      // Only this id waits; the other one is answered at once and so overtakes it.
      if (projectId === 'slow') await slow;
      return ipcOk({ id: projectId, topic: projectId } as ProjectRecord);
    },
  });
  const page = await renderForTest(<Opener />);
  for (const id of ['slow', 'quick']) {
    await act(async () => {
      void view.openProject(id);
      // The second half of a double click.
      void view.openProject(id);
    });
  }
  expect(view.openingId).toBe('quick');
  // The answer for the first project arrives last. It must change neither the active project nor
  // the path.
  await act(async () => finishSlow());
  expect(useProjectStore.getState().activeProject?.id).toBe('quick');
  expect(page.path()).toBe('/project/quick');
  expect(view.openingId).toBeNull();
  const opened = bridge.asked.filter(([channel]) => channel === 'project:open');
  // Four calls lead to two requests: asking again for the project that is already being opened
  // sends nothing.
  expect(opened).toHaveLength(2);
});

test('a project that was removed outside of the studio leaves the list', async () => {
  const left = { id: 'left', topic: 'left' } as ProjectRecord;
  // The id and the topic differ, so the notice can be checked for the name that the user knows.
  useProjectStore.setState({ projectList: [left, { ...left, id: 'gone', topic: 'A trip' }] });
  // Opening fails, and the list read afterwards no longer has the project.
  installTestBridge({ 'project:open': ipcFail('ENOENT'), 'project:list': ipcOk([left]) });
  await renderForTest(<Opener />);
  await act(() => view.openProject('gone'));
  expect(useProjectStore.getState().projectList).toEqual([left]);
  const notice = useToastStore.getState().toasts[0]?.message;
  // The notice names the project and leaves out the raw error text.
  expect(notice).toContain('A trip');
  expect(notice).not.toContain('ENOENT');
});

test('whoever goes home while a project opens stays there', async () => {
  // Replaced only when the request reaches the handler, so the opening has to start before finish
  // is of use.
  let finish = () => {};
  installTestBridge({
    'project:open': async ({ projectId }) => {
      await new Promise<void>((resolve) => {
        finish = resolve;
      });
      return ipcOk({ id: projectId, topic: projectId } as ProjectRecord);
    },
  });
  // The store is shared between the tests; a project left active by an earlier one would spoil the
  // check for null.
  useProjectStore.setState({ activeProject: null });
  const page = await renderForTest(<Opener />, '/');
  await act(async () => void view.openProject('slow'));
  // Going home while the request is under way must make its later answer count for nothing.
  await act(async () => goHome());
  await act(async () => finish());
  expect(useProjectStore.getState().activeProject).toBeNull();
  expect([page.path(), view.openingId]).toEqual(['/', null]);
});

test('the cards come with the new order, however late, and never in the old one', async () => {
  // The project with id 0 starts as the newer one, dated 2026-01-02, and the one with id 1 as the
  // older, dated 2026-01-01.
  const [old, worked] = ['2026-01-02', '2026-01-01'].map(
    (updatedAt, at) => ({ id: `${at}`, topic: `${at}`, updatedAt }) as ProjectRecord,
  );
  let answerList = () => {};
  installTestBridge({
    'project:list': async () => {
      await new Promise<void>((resolve) => {
        answerList = resolve;
      });
      // The answer dates project 1 to 2026-01-03, so the two change places: 1 before 0.
      return ipcOk([old!, { ...worked!, updatedAt: '2026-01-03' }]);
    },
  });
  // The list is marked as known and project 1 as open, so it is going home that has to make the
  // cards wait.
  useProjectStore.setState({ projectList: [old!, worked!], isListAwaited: false, activeProject: worked! });
  const scroller = document.createElement('div');
  Object.defineProperty(scroller, 'clientHeight', { value: 800 });
  const page = await renderForTest(
    <>
      <Opener />
      <ProjectGrid scroller={scroller} isLast />
    </>,
    '/project/1',
  );
  const cards = () => [...document.querySelectorAll('.project-card__open')].map((card) => card.textContent);
  await act(async () => goHome());
  // The path changes without waiting for the list. Until the answer comes, two placeholders hold
  // the room and no card can be pressed.
  expect([page.path(), cards(), document.querySelectorAll('.project-grid__coming').length]).toEqual([
    '/',
    [],
    2,
  ]);
  await act(async () => answerList());
  // The first cards to appear are already in the new order.
  expect(cards()).toEqual(['1', '0']);
});
