// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import type { AssetType } from '../../../common/assets';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useCanvasShareStore, useCanvasStore, useProjectStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { ShareCanvasButton } from './ShareCanvasButton';
import { toShareCover } from './shareCover';

/**
 * Held outside the tests so that the cleanup can close what was rendered even when an expectation
 * has thrown halfway.
 */
let shown: Awaited<ReturnType<typeof renderForTest>> | undefined;
const dialog = () => document.querySelector('[role="dialog"]');
const told = () => useToastStore.getState().toasts.at(-1)?.message;

beforeEach(() => {
  setUiLanguage('en');
  // 200 characters, far more than the title field takes: the dialog test relies on the topic being
  // cut.
  const project = { id: 'p', topic: 'Sea '.repeat(50) } as ProjectRecord;
  useProjectStore.setState({ activeProject: project, accountLoggedIn: true });
  const node = { id: 'a', type: 'image', position: { x: 0, y: 0 }, data: {} };
  useCanvasStore.setState({ nodes: [node], isDirty: false });
});
afterEach(async () => {
  await shown?.close();
  shown = undefined;
});

test('sharing needs an account, nodes, and a canvas that is in its file', async () => {
  installTestBridge();
  shown = await renderForTest(<ShareCanvasButton />);
  const press = async () => {
    await shown!.click(shown!.button('Share'));
    // Gives `false` instead of a message if the dialog is open, so one `toBe` proves both that the
    // press was refused and which reason was told.
    return dialog() === null && told();
  };
  useProjectStore.setState({ accountLoggedIn: false });
  expect(await press()).toBe('Please sign in to share');
  useProjectStore.setState({ accountLoggedIn: true });
  useCanvasStore.setState({ nodes: [] });
  expect(await press()).toBe('Canvas is empty and cannot be shared');
  // A save that answers `false` without throwing has to count as failed too. The canvas is marked
  // dirty along with it, so that there is something to save.
  const saveCanvas = vi.fn(async () => false);
  useCanvasStore.setState({ nodes: [{} as never], isDirty: true, saveCanvas });
  expect(await press()).toBe('Save failed');
});

test('the dialog names the first thing that is missing, and sends nothing', async () => {
  const bridge = installTestBridge({
    'canvasShare:listCategories': ipcOk([{ id: 7, name: 'Films', sortOrder: 1 }]),
  });
  shown = await renderForTest(<ShareCanvasButton />);
  await shown.click(shown.button('Share'));
  const title = dialog()!.querySelector('input')!;
  // The 200 characters of the topic arrive as the first 80.
  expect(title.value).toHaveLength(80);
  const submit = async () => {
    await shown!.click(shown!.button('Submit for Review'));
    return [...dialog()!.querySelectorAll('[role="alert"]')].map(({ textContent }) => textContent);
  };
  // Two blanks are as good as no title. The cover is missing as well at this point, yet the list
  // expected below has one entry: the title comes first.
  await shown.type(title, '  ');
  expect(await submit()).toEqual(['Title is required']);
  await shown.type(title, 'Storm');
  expect(await submit()).toEqual(['Cover is required']);
  // Opening the dialog asked for the categories; neither of the two refused submits added a call
  // after that.
  expect(bridge.asked.map(([channel]) => channel)).toEqual(['canvasShare:listCategories']);
});

// The first name has a blank and a `#`, which must arrive as `%20` and `%23`: a bare `#` would
// begin the fragment of the URL and cut the name off. Exports keep their path below the project,
// while a file under `assets` gets the other scheme and loses that folder from its path.
test.each<[path: string, type: AssetType, url: string, kind: string]>([
  ['/x/projects/p/exports/final #1.mp4', 'video', 'projectfile://p/exports/final%20%231.mp4', 'video'],
  [
    '/x/projects/p/episodes/ep-001/exports/a.mp4',
    'video',
    'projectfile://p/episodes/ep-001/exports/a.mp4',
    'video',
  ],
  ['/x/projects/p/assets/images/a b.png', 'image', 'asset://p/images/a%20b.png', 'image'],
])('%s as a cover is %s %s', (path, type, url, kind) => {
  const name = path.split('/').at(-1)!;
  expect(toShareCover('p', { name, path, type, size: 1, createdAt: '' })).toEqual({ name, url, kind });
});

test('the store tells how far a share is, and why it failed', async () => {
  // Stands in until the submit handler runs and puts the resolver of its promise here; the test
  // then decides when the answer comes.
  let finish = (_: unknown) => {};
  const bridge = installTestBridge({
    'canvasShare:submit': () =>
      new Promise((done) => {
        finish = done as never;
      }),
  });
  const { shareCanvas } = useCanvasShareStore.getState();
  // Not awaited yet: the share has to be pending while the progress event is sent, and `finish`
  // settles it further down.
  const sharing = shareCanvas({ projectId: 'p' } as never);
  const progress = { phase: 'uploading_assets' as const, current: 1, total: 2 };
  await act(async () => bridge.send('canvasShare:onProgress', progress));
  expect(useCanvasShareStore.getState().shareProgress).toEqual(progress);
  finish(ipcFail('Canvas is empty'));
  await expect(sharing).rejects.toThrow('Canvas is empty');
  // A failed share must leave nothing behind: the progress is cleared and the listener for it is
  // gone, or the next share would begin with old figures.
  expect([useCanvasShareStore.getState().shareProgress, bridge.listening('canvasShare:onProgress')]).toEqual([
    null,
    0,
  ]);
});
