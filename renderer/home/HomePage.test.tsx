// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { HomePage } from './HomePage';

test('a list that cannot be read is no empty one', async () => {
  setUiLanguage('en');
  vi.spyOn(console, 'error').mockReturnValue();
  // The bridge answers with a failure first. The page does not load the list on its own, so the
  // test does that before it renders.
  const bridge = installTestBridge({ 'project:list': ipcFail('The disk is away') });
  const { loadProjects } = useProjectStore.getState();
  await expect(loadProjects()).rejects.toThrow('The disk is away');
  const page = await renderForTest(<HomePage />);
  expect(page.container.textContent).toContain('The disk is away');
  // The list in the store is empty here as well; only the stored failure keeps the invitation
  // away.
  expect(page.container.textContent).not.toContain('Create your first project');

  // From here on the same request succeeds with no projects, so Retry turns the error into the
  // invitation.
  bridge.answer({ 'project:list': ipcOk<ProjectRecord[]>([]) });
  await page.click(page.button('Retry'));
  expect(page.container.textContent).toContain('Create your first project');
  await page.close();
});
