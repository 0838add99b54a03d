// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { ipcOk } from '../../bridge';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { ProjectGrid } from './ProjectGrid';

/**
 * The dates run against the index: a gets 2026-01-02 and b 2026-01-01. Newest first, a is
 * therefore card 0 and b card 1.
 */
const projects = ['a', 'b'].map(
  (id, at) => ({ id, slug: id, topic: id, updatedAt: `2026-01-0${2 - at}` }) as ProjectRecord,
);

/**
 * Looked up anew at each call, since the input belongs to whichever card is being renamed.
 */
const field = () => document.querySelector<HTMLInputElement>('.project-card input');
const pressEnter = () =>
  act(async () => field()!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })));

/** With all its projects in one column, since a test has no layout. */
async function openGrid() {
  const scroller = document.createElement('div');
  // Rows out of sight are not drawn.
  Object.defineProperty(scroller, 'clientHeight', { value: 800 });
  const page = await renderForTest(<ProjectGrid scroller={scroller} isLast />);
  const press = (label: string, at: number) =>
    page.click(document.querySelectorAll<HTMLElement>(`.project-card button[title="${label}"]`)[at]!);
  // Without a layout the grid is 0 wide, which gives one column and one recent project. Two
  // projects are more than that, so the button is there, and its text ends with their number.
  const showAll = page.button('All Projects2');
  // The choice outlives the grid.
  if (showAll.getAttribute('aria-expanded') === 'false') await page.click(showAll);
  return { page, press };
}

test('what ends late for one project leaves alone what has begun for the next', async () => {
  setUiLanguage('en');
  // Each waiting request puts its own resolver here, so a call ends the latest one.
  let finish = () => {};
  const wait = () =>
    new Promise<void>((resolve) => {
      finish = resolve;
    });
  installTestBridge({
    'project:update': () => wait().then(() => ipcOk(projects[0] as ProjectRecord)),
    'project:delete': () => wait().then(() => ipcOk({ projectId: 'a' })),
    'memory:deleteProject': ipcOk({ success: true, deletedThreads: 0, deletedSessions: 0 }),
    'project:list': ipcOk(projects),
  });
  useProjectStore.setState({ projectList: projects, isListAwaited: false, activeProject: null });
  const { page, press } = await openGrid();

  await press('Rename Project', 0);
  await page.type(field()!, 'A');
  await pressEnter();
  // The renaming of a is still waiting for its answer when that of b begins.
  await press('Rename Project', 1);
  // Now a is stored. Its end may clear only its own renaming, so the field must still be that of
  // b.
  await act(async () => finish());
  expect(field()?.value).toBe('b');
  expect(document.activeElement).toBe(field());
  // The name of b is unchanged, so leaving the field ends the renaming without a request.
  await act(async () => field()!.blur());

  await press('Delete Project', 0);
  await page.click(page.button('Delete'));
  // Cancel closes the dialog but does not stop the deletion, which calls onClose once more when it
  // ends.
  await page.click(page.button('Cancel'));
  await press('Delete Project', 1);
  // That late call comes while the dialog for b is open and must not close it.
  await act(async () => finish());
  expect(document.querySelector('[role="dialog"] strong')?.textContent).toBe('b');
  await page.close();
});

test('a renamed project moves to the top, and the focus with it', async () => {
  // The later date puts b before a once the list is sorted again.
  const renamed = { ...projects[1], topic: 'B', updatedAt: '2026-02-01' } as ProjectRecord;
  installTestBridge({
    'project:update': ipcOk(renamed),
    'project:list': ipcOk([renamed, projects[0] as ProjectRecord]),
  });
  useProjectStore.setState({ projectList: projects, isListAwaited: false });
  const { page, press } = await openGrid();
  await press('Rename Project', 1);
  await page.type(field()!, 'B');
  await pressEnter();
  // The first name button on the page is now that of b, so this checks the new position and the
  // focus at once.
  expect(document.activeElement).toBe(document.querySelector('.project-card__open'));
  expect(document.activeElement?.textContent).toBe('B');
  await page.close();
});
