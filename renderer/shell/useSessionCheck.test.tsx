// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { useToastStore } from '../widgets';
import { useSessionCheck } from './useSessionCheck';

/**
 * A hook runs only inside a component, so this one renders nothing else.
 */
function Shell() {
  useSessionCheck();
  return null;
}

test('a window notices the end of its session, and takes no silence for one', async () => {
  vi.useFakeTimers();
  const user = { id: 'u', email: 'a@b.c' };
  const bridge = installTestBridge({ 'account:supabaseGetSession': ipcFail('out of reach') });
  const page = await renderForTest(<Shell />);
  // Inside `act`, so that the updates and effects a tick sets off are done before the next check.
  const minute = () => act(() => vi.advanceTimersByTimeAsync(60_000));
  const shown = () => [useProjectStore.getState().accountUser, useToastStore.getState().toasts.length];

  await minute();
  // Nobody is signed in yet, so a whole minute must pass without a question.
  expect(bridge.asked).toEqual([]);
  await act(async () => useProjectStore.setState({ accountLoggedIn: true, accountUser: user }));
  await minute();
  // The failed answer says nothing about the session: the user stays and no toast appears. Only a
  // successful answer with `loggedIn: false` ends it.
  expect(shown()).toEqual([user, 0]);
  bridge.answer({ 'account:supabaseGetSession': ipcOk({ loggedIn: false, user: null }) });
  await minute();
  expect(shown()).toEqual([null, 1]);
  await page.close();
});
