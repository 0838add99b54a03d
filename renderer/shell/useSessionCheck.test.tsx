// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { useToastStore } from '../widgets';
import { useSessionCheck } from './useSessionCheck';

function Shell() {
  useSessionCheck();
  return null;
}

test('a window that started without network shows the account once it is back, and notices its end', async () => {
  vi.useFakeTimers();
  const user = { id: 'u', email: 'a@b.c' };
  const bridge = installTestBridge({ 'account:supabaseGetSession': ipcOk({ loggedIn: false, user: null }) });
  const page = await renderForTest(<Shell />);
  const minute = () => act(() => vi.advanceTimersByTimeAsync(60_000));
  const shown = () => [useProjectStore.getState().accountUser, useToastStore.getState().toasts.length];

  await minute();
  expect(bridge.asked).toEqual([]);
  bridge.answer({ 'account:supabaseGetSession': ipcOk({ loggedIn: true, user }) });
  await act(async () => window.dispatchEvent(new Event('online')));
  expect(shown()).toEqual([user, 0]);
  bridge.answer({ 'account:supabaseGetSession': ipcFail('out of reach') });
  await minute();
  expect(shown()).toEqual([user, 0]);
  bridge.answer({ 'account:supabaseGetSession': ipcOk({ loggedIn: false, user: null }) });
  await minute();
  expect(shown()).toEqual([null, 1]);
  await page.close();
});
