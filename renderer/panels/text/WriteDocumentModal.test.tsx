// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useProjectStore } from '../../stores';
import { WriteDocumentModal } from './WriteDocumentModal';

// One dialog goes through all the cases: `onClose` is a mock, so it stays mounted after a write.
// The indexes into `written()` therefore depend on the order of the steps.
test('a document that is there already is only replaced when the user says so', async () => {
  const bridge = installTestBridge({
    'file:exists': ({ path }) => ipcOk({ exists: path === 'research.md' }),
    'file:save': ({ path }) => ipcOk({ path }),
    'pipeline:saveStageDocument': ({ stageId }) => ipcOk({ stageId }),
  });
  // What was sent for writing, in order; looking whether a file exists does not count.
  const written = () => bridge.asked.filter(([channel]) => channel !== 'file:exists').map(([, ask]) => ask);
  useProjectStore.setState({ activeProject: { id: 'p' } as ProjectRecord });
  const onClose = vi.fn();
  const page = await renderForTest(<WriteDocumentModal content="# Tides" onClose={onClose} />);
  const name = document.querySelector<HTMLInputElement>('.write-document input')!;

  // Neither a stage nor a name is chosen yet, so there is no target.
  expect(page.button('Confirm').disabled).toBe(true);
  await page.type(name, ' notes/brief ');
  await page.click(page.button('Confirm'));
  expect(written()).toEqual([{ projectId: 'p', path: 'notes/brief.md', content: '# Tides' }]);

  await page.click(page.button('Researcher'));
  // A stage and a name of its own exclude each other, so choosing the stage empties the field.
  expect(name.value).toBe('');
  await page.click(page.button('Confirm'));
  // The bridge reports `research.md` as present, so this press only raises the question and turns
  // the button into "Replace".
  expect(written()).toHaveLength(1);
  await page.click(page.button('Replace'));
  expect(written()[1]).toMatchObject({ stageId: 'research', content: '# Tides', mode: 'replace' });
  // Once for each document written; the press that raised the question did not close.
  expect(onClose).toHaveBeenCalledTimes(2);

  // An episode has a script of its own; the research is that of the series.
  const episodes = [{ id: 'ep-001' }, { id: 'ep-002' }] as ProjectRecord['episodes'];
  const series = { id: 'p', seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' } as ProjectRecord;
  // Within `act`, so that the mounted dialog has taken up the series before the next press.
  await act(async () => useProjectStore.setState({ activeProject: series }));
  await page.click(page.button('Creative Writer'));
  await page.click(page.button('Confirm'));
  // Written at the first press, since only `research.md` is reported as present.
  expect(written()[2]).toMatchObject({ stageId: 'script', episodeId: 'ep-002', content: '# Tides' });
  await page.click(page.button('Researcher'));
  await page.click(page.button('Confirm'));
  await page.click(page.button('Replace'));
  expect(written()[3]).toMatchObject({ stageId: 'research', episodeId: undefined });
  await page.close();
});
