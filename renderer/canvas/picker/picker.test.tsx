// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import type { PexelsPhotoPage } from '../../../common/stock';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useCanvasStore, useProjectStore } from '../../stores';
import { CanvasMediaNodePickerModal } from './CanvasMediaNodePickerModal';

/**
 * Kept outside the test so that the page is closed even when an expectation fails.
 */
let shown: Awaited<ReturnType<typeof renderForTest>>;
afterEach(() => shown.close());

const photo = (id: number) => ({
  id,
  alt: `Photo ${id}`,
  photographer: 'Li',
  thumbnailUrl: '',
  downloadUrl: '',
});
/**
 * The name is the last part of the path: "assets/images/pexels_5.jpg" gives "pexels_5.jpg", which
 * has to equal the name that an import of photo 5 would get.
 */
const stored = (path: string) => ({
  name: path.split('/').at(-1)!,
  path: `/x/projects/p/${path}`,
  type: 'image' as const,
  size: 1,
  createdAt: '',
});

test('chosen photos come onto the canvas once: known files after a question, failed ones with the second try', async () => {
  setUiLanguage('en');
  // Read anew at each call of the bridge, so switching it off later lets the second try succeed.
  let isDown = true;
  const bridge = installTestBridge({
    // The file of an episode is another one.
    'asset:list': ipcOk([
      stored('assets/images/pexels_5.jpg'),
      stored('episodes/ep-001/assets/images/pexels_6.jpg'),
    ]),
    'pexels:search': { photos: [5, 6, 7].map(photo) } as PexelsPhotoPage,
    'pexels:import': ({ items: [item] }) => {
      // Looks at the first item of a call only, so the test counts on each photo being sent in a
      // call of its own.
      const { id, fileName } = item!;
      const isFailing = id === 7 && isDown;
      return ipcOk({
        imported: isFailing ? [] : [{ id, fileName, path: '' }],
        failed: isFailing ? [{ id, fileName, error: 'The service is down' }] : [],
      });
    },
  });
  useProjectStore.setState({ activeProject: { id: 'p', topic: 'Sea' } as ProjectRecord });
  // An empty canvas, so the labels below are just those that the picker has added.
  useCanvasStore.setState({ nodes: [], edges: [], loadedProjectId: 'p' });
  shown = await renderForTest(
    <CanvasMediaNodePickerModal place={{ position: { x: 0, y: 0 } }} onClose={() => {}} />,
  );
  const { click, button, type } = shown;
  // The ids of all import calls so far, in order. A photo that is tried twice appears twice.
  const imports = () =>
    bridge.asked.flatMap(([channel, ask]) =>
      channel === 'pexels:import' ? (ask as { items: { id: number }[] }).items.map(({ id }) => id) : [],
    );
  const labels = () => useCanvasStore.getState().nodes.map(({ data }) => data.label);

  // Found by its text, whether the tabs are drawn as tabs or as radio buttons.
  const tab = [...document.querySelectorAll<HTMLElement>('[role="tab"], [role="radio"]')].find(
    ({ textContent }) => textContent === 'Pexels Photos',
  );
  await click(tab!);
  await type(document.querySelector('input[type="search"]')!, 'sea');
  for (const id of [5, 6, 7]) await click(button(`Photo ${id}`));
  await click(button('Confirm (3)'));
  expect(document.body.textContent).toContain('pexels_5.jpg is in the asset library already.');
  // Photo 6 has a namesake in an episode; were it taken for known, the question would speak of one
  // more file.
  expect(document.body.textContent).not.toContain('more');
  await click(button('Use the existing files'));
  // Photo 5 gets its node from the existing file without an import. Photo 6 is imported, and 7 was
  // asked for but failed, so it has no node yet.
  expect([imports(), labels()]).toEqual([
    [6, 7],
    ['pexels_5.jpg', 'pexels_6.jpg'],
  ]);
  expect(document.querySelector('[role="alert"]')?.textContent).toContain('The service is down');

  isDown = false;
  // The number 1 shows that only the failed photo is still selected. Photos 5 and 6 must not get a
  // second node, and no new question may come in between.
  await click(button('Confirm (1)'));
  expect([imports(), labels()]).toEqual([
    [6, 7, 7],
    ['pexels_5.jpg', 'pexels_6.jpg', 'pexels_7.jpg'],
  ]);
});
