// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { installTestBridge } from '../installTestBridge';
import { useToastStore } from '../widgets';
import { showInFolder } from './folders';

// The bridge's own error text must reach the toast in place of the general message, and the call
// must resolve although the answer is a failure.
test('a file that cannot be shown where it lies is told of', async () => {
  installTestBridge({ 'file:open': { success: false, error: 'No such file' } });
  await showInFolder({ path: '/exports/final.mp4' });
  expect(useToastStore.getState().toasts.map(({ message }) => message)).toEqual(['No such file']);
});
