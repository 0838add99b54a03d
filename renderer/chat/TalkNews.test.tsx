// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import type { SupervisorSuspendRequest } from '../../common/chat';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useChatSessionStore } from '../stores';
import { TalkNews } from '.';

// The fake clock is put on inside the test; taking it off here also happens when an expectation
// fails.
afterEach(() => void vi.useRealTimers());

test('a screen reader hears once each that a reply runs, what it asks, and that it has ended', async () => {
  vi.useFakeTimers();
  setUiLanguage('en');
  const shown = await renderForTest(<TalkNews />);
  // The first act renders the change and lets the effect start its timer, the second moves the
  // clock 1000 ms, past the 500 ms that TalkNews waits. In a single step there might be no timer
  // yet to run out.
  const after = async (change: Partial<ReturnType<typeof useChatSessionStore.getState>>) => {
    await act(async () => useChatSessionStore.setState(change));
    await act(async () => vi.advanceTimersByTime(1000));
    return shown.container.querySelector('[role="status"]')?.textContent;
  };
  const asked = { suspendPayload: { message: 'Which light?' } } as SupervisorSuspendRequest;
  // The awaits run in order on one store, so each step builds on those before: once the question
  // is gone, isSendingOrchestrator is still true and the running text returns.
  expect([
    await after({ isReattachingOrchestrator: true, reattachPhase: 'restoring' }),
    await after({ isReattachingOrchestrator: false, reattachPhase: null }),
    await after({ isSendingOrchestrator: true }),
    await after({ pendingSupervisorSuspend: asked }),
    await after({ pendingSupervisorSuspend: null }),
    await after({ isSendingOrchestrator: false }),
  ]).toEqual([
    '',
    '',
    'The reply is on its way',
    'Which light?',
    'The reply is on its way',
    'The reply is complete',
  ]);
  await shown.close();
});
