/*
 * Answers a status request with a snapshot and enrols the asking window, which is then sent each
 * tracker event until it is destroyed or a send throws.
 */
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import type { Requester } from '../../../platform/desktop';
import { registerIpcHandlerWithSender } from '../../requests';
import { agentStatusTracker } from './AgentStatusTracker';

let unsubscribe: (() => void) | undefined;

/** A window that has asked once is told of every change from then on. */
export function registerAgentStatusHandlers(): void {
  const { getStatus, onStatusChange } = IPC_CHANNELS.agent;
  const agentStatusSubscribers = new Set<Requester>();
  registerIpcHandlerWithSender(getStatus, (_, window) => {
    // Checked before the add, so a window that asks repeatedly gets one destroy hook.
    if (!agentStatusSubscribers.has(window)) window.onDestroyed(() => agentStatusSubscribers.delete(window));
    agentStatusSubscribers.add(window);
    return ipcOk(agentStatusTracker.getStatus());
  });
  // Registering again ends the earlier subscription, so only the newest set of windows is served.
  unsubscribe?.();
  unsubscribe = agentStatusTracker.subscribe((event) => {
    for (const window of [...agentStatusSubscribers]) {
      try {
        if (window.isDestroyed()) agentStatusSubscribers.delete(window);
        else window.send(onStatusChange, event);
      } catch {
        agentStatusSubscribers.delete(window);
      }
    }
  });
}
