// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcFail } from '../../../bridge';
import { wholeSeries } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { VideoPreview } from './VideoPreview';

// The listing of the exports fails here with a message and a code. The message must reach the page
// as it is, so the empty state has to put a refusal before its general description.
test('who has linked the folder of his films to another disk is told why none is shown', async () => {
  installTestBridge({ 'file:readDir': ipcFail('exports leads out of the project', 'LEADS_OUT') });
  const page = await renderForTest(<VideoPreview place={wholeSeries('p1')} />);
  expect(page.container.textContent).toContain('exports leads out of the project');
  await page.close();
});
