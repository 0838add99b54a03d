/*
 * Checks that a project waiting for its user raises a notice unless it is in front in a visible
 * window.
 */
import { expect, test, vi } from 'vitest';
import { makeProject, useFreshHome } from '../../../tests/projects';
import { updateSettings } from '../../settings';
import { setForegroundProject } from './foregroundProject';
import { notifyOrchestratorAwaitingUser } from './runNotices';

/**
 * Vitest moves vi.mock above the imports, so what its factory uses must be hoisted as well.
 */
const window = vi.hoisted(() => ({ isVisible: vi.fn() }));
const show = vi.hoisted(() => vi.fn());
vi.mock('../../shell', () => ({ getMainWindow: () => window, showProjectNotification: show }));

test.each([
  ['in front', 'p', true, 0],
  ['in a hidden window', 'p', false, 1],
  ['behind another', 'other', true, 1],
])('a project %s', async (_, inFront, isVisible, notices) => {
  useFreshHome();
  // With notifications off, no row would show a notice.
  await updateSettings((settings) => ({ ...settings, notifications: { enabled: true } }));
  await makeProject({ id: 'p' });
  setForegroundProject(inFront);
  window.isVisible.mockReturnValue(isVisible);
  // The mock is shared by the rows; calls of an earlier one would be counted again.
  show.mockClear();
  await notifyOrchestratorAwaitingUser('p');
  expect(show).toHaveBeenCalledTimes(notices);
});
