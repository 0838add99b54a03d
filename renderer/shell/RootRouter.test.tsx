// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { ErrorBoundary } from './ErrorBoundary';
import { RootRouter } from './RootRouter';

// Vitest lifts this call above the imports, so RootRouter already receives the shell that throws.
vi.mock('./AppShell', () => ({
  AppShell() {
    throw new Error('No such stage');
  },
}));

test('a screen that fails to draw leaves a way to load the window anew', async () => {
  // React expects this flag wherever act is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // React reports caught render errors on the console too; this keeps the expected one out of the
  // test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <ErrorBoundary>
        <RootRouter />
      </ErrorBoundary>,
    ),
  );
  expect(document.body.textContent).toContain('No such stage');
  expect(document.querySelector('button')?.textContent).toBe('Reload');
  await act(async () => root.unmount());
});
