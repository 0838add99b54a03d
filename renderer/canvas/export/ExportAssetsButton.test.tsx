// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type AnswerOf, ipcFail, ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useCanvasStore, useProjectStore } from '../../stores';
import { ExportAssetsButton } from './ExportAssetsButton';

type Answer = AnswerOf<'canvas:exportAssets'>;

/**
 * Set by start and closed after each test, so every test here has to call start.
 */
let shown: Awaited<ReturnType<typeof renderForTest>>;
/**
 * Gives undefined when no dialog is open, which the tests use to check that it has gone.
 */
const dialog = () => document.querySelector('[role="dialog"]')?.textContent;

/**
 * Renders the button and presses it with the given folder and export answer. The answer may be a
 * promise that is still open, which holds the dialog in its loading state. The returned bridge
 * records the requests in order: the folder first, then the export.
 */
async function start(path: string, answer: Promise<Answer> | Answer = ipcFail('not asked')) {
  const bridge = installTestBridge({
    'file:pickDirectory': ipcOk({ path }),
    'canvas:exportAssets': () => answer,
    'file:open': ipcOk({ path: '', content: '' }),
  });
  shown = await renderForTest(<ExportAssetsButton />);
  await shown.click(shown.button('Export all'));
  return bridge;
}

// The tests find buttons and messages by their English words, so the language is fixed. The canvas
// gets one node with a file, and no episode, so that an episode set by one test doesn't reach the
// next.
beforeEach(() => {
  setUiLanguage('en');
  useProjectStore.setState({ activeProject: { id: 'p', topic: 'Sea' } as ProjectRecord });
  const node = {
    id: 'a',
    type: 'image',
    position: { x: 0, y: 0 },
    data: { imageUrl: 'asset://p/images/a.png' },
  };
  useCanvasStore.setState({ nodes: [node], loadedProjectId: 'p', loadedEpisodeId: undefined });
});
afterEach(() => shown.close());

test('the export tells how far it is, and at its end where the files are and how many are not there', async () => {
  let finish = (_: Answer) => {};
  // The promise runs its callback at once, so finish is already the real resolver when start goes
  // on. The export stays open until the test calls it.
  const bridge = await start(
    '/out',
    new Promise((done) => {
      finish = done;
    }),
  );
  expect(bridge.asked[1]).toMatchObject([
    'canvas:exportAssets',
    { projectTitle: 'Sea', outputDirectory: '/out', nodes: [{ id: 'a' }], ungroupedFolderName: 'Ungrouped' },
  ]);
  // Close is locked for as long as the answer is open.
  expect(shown.button('Close').disabled).toBe(true);
  const copying = { phase: 'copying' as const, current: 2, total: 3, fileName: 'Ungrouped/a.png' };
  await act(async () => bridge.send('canvas:exportAssetsProgress', copying));
  expect(dialog()).toContain('Packaging 2/3');

  const zipPath = '/out/Sea_assets.zip';
  await act(async () => finish({ success: true, zipPath, exportedCount: 2, skippedCount: 1 }));
  for (const text of ['Exported 2 files', 'Skipped 1 unavailable files', zipPath]) {
    expect(dialog()).toContain(text);
  }
  await shown.click(shown.button('Show in folder'));
  expect(bridge.asked.at(-1)).toEqual(['file:open', { path: zipPath, reveal: true }]);
  await shown.click(shown.button('Close'));
  expect(dialog()).toBeUndefined();
  // Closing must take the progress listener away and free the button for another export.
  expect([bridge.listening('canvas:exportAssetsProgress'), shown.button('Export all').disabled]).toEqual([
    0,
    false,
  ]);
});

// The episode id is joined to the title, so that Sea becomes Sea ep-002 and its archive gets a
// name apart from the project's.
test('each episode has an archive of its own', async () => {
  useCanvasStore.setState({ loadedEpisodeId: 'ep-002' });
  const bridge = await start('/out');
  expect(bridge.asked[1]).toMatchObject(['canvas:exportAssets', { projectTitle: 'Sea ep-002' }]);
});

// A known code is put into words, while any other message is shown as it came.
test.each([
  ['NO_EXPORTABLE_ASSETS', 'No assets to export'],
  ['The disk is full', 'The disk is full'],
])('a failure with %s says "%s"', async (error, text) => {
  await start('/out', ipcFail(error));
  expect(document.querySelector('[role="alert"]')?.textContent).toBe(text);
});

// The folder request is the single one sent, no dialog opens, and the button can be pressed again.
test('without a folder nothing happens', async () => {
  const bridge = await start('');
  expect(bridge.asked).toHaveLength(1);
  expect([dialog(), shown.button('Export all').disabled]).toEqual([undefined, false]);
});
