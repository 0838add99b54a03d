/// <reference types="chrome" />
import type { DebugCommand } from '../protocol';
import { findStudioTab, followPopups } from './studioTabs';

// Only as a debugger can an extension run code in pages whose content policy forbids foreign scripts. While it is
// attached, the browser says so in a bar: it goes soon after the last command.

const LINGER_MS = 2000;

interface Attachment {
  ready: Promise<void>;
  /** Commands under way. */
  busy: number;
  leaving?: ReturnType<typeof setTimeout>;
}

const attachments = new Map<number, Attachment>();

/** A command of the debugging protocol for one of the studio's tabs. */
export async function debugTab({ tab, method, params, followsPopups }: DebugCommand): Promise<unknown> {
  const tabId = await findStudioTab(tab);
  const attachment = attach(tabId);
  try {
    await attachment.ready;
    const work = () => send(tabId, method, params);
    return await (followsPopups ? followPopups(tab, tabId, work) : work());
  } finally {
    attachment.busy -= 1;
    if (attachment.busy === 0) attachment.leaving = setTimeout(() => detach(tabId), LINGER_MS);
  }
}

function attach(tabId: number): Attachment {
  const attachment = attachments.get(tabId) ?? { ready: begin(tabId), busy: 0 };
  attachments.set(tabId, attachment);
  attachment.busy += 1;
  clearTimeout(attachment.leaving);
  return attachment;
}

async function begin(tabId: number): Promise<void> {
  try {
    await chrome.debugger.attach({ tabId }, '1.3').catch((error: Error) => {
      // An earlier worker of this extension, which the browser has ended, may have left it so.
      if (!/already attached/i.test(error.message)) throw error;
    });
    // A page's question would stop everything until somebody answers it.
    await send(tabId, 'Page.enable');
    // Pages show and load less while they believe that nobody looks.
    await send(tabId, 'Emulation.setFocusEmulationEnabled', { enabled: true });
  } catch (error) {
    attachments.delete(tabId);
    throw error;
  }
}

async function detach(tabId: number): Promise<void> {
  attachments.delete(tabId);
  await chrome.debugger.detach({ tabId }).catch(() => undefined);
}

function send(tabId: number, method: string, params?: object): Promise<unknown> {
  return chrome.debugger.sendCommand({ tabId }, method, params as Record<string, unknown>);
}

chrome.debugger.onDetach.addListener(({ tabId }) => void (tabId && attachments.delete(tabId)));

chrome.debugger.onEvent.addListener(({ tabId }, method, params) => {
  if (method !== 'Page.javascriptDialogOpening' || !tabId) return;
  // "Leave this page?" was asked because somebody wants to.
  const accept = (params as { type: string }).type === 'beforeunload';
  void send(tabId, 'Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
});
