/// <reference types="chrome" />
import type { BrowserTab } from '../protocol';

// The studio works in tabs of its own, each under a name: "agents", "collectors". The user's stay as they are.

const PREFIX = 'tab:';

/** Opens the tab when it is not there, behind whatever the user looks at. */
export async function findStudioTab(name: string): Promise<number> {
  // One at a time: two commands at once would open two tabs.
  const found = lastFound.then(() => findOrOpen(name));
  lastFound = found.catch(() => undefined);
  return found;
}

let lastFound: Promise<unknown> = Promise.resolve();

async function findOrOpen(name: string): Promise<number> {
  const key = PREFIX + name;
  const { [key]: known } = await chrome.storage.session.get(key);
  if (typeof known === 'number' && (await chrome.tabs.get(known).catch(() => undefined))) return known;
  const id = await openBehind();
  await rememberStudioTab(name, id);
  return id;
}

async function rememberStudioTab(name: string, id: number): Promise<void> {
  await chrome.storage.session.set({ [PREFIX + name]: id });
}

export async function leaveStudioTab(name: string): Promise<void> {
  await chrome.storage.session.remove(PREFIX + name);
}

export async function listTabs(): Promise<BrowserTab[]> {
  const stored = Object.entries(await chrome.storage.session.get());
  const names = new Map(stored.map(([key, id]) => [id, key.slice(PREFIX.length)]));
  const tabs = await chrome.tabs.query({});
  return tabs.flatMap(({ id, title = '', url = '', active }) =>
    id === undefined ? [] : [{ id, title, url, isActive: active, studioTab: names.get(id) }],
  );
}

async function openBehind(): Promise<number> {
  const url = 'about:blank';
  const windows = await chrome.windows.getAll({ windowTypes: ['normal'] });
  // In a private window the user is signed in nowhere.
  const window = windows.find(({ incognito }) => !incognito);
  if (window) {
    const { id } = await chrome.tabs.create({ windowId: window.id, url, active: false });
    return id!;
  }
  // The browser runs without a window, as it does on a Mac.
  const opened = await chrome.windows.create({ url, focused: false });
  return opened!.tabs![0]!.id!;
}

/**
 * Does something in a tab. When the page opens another one by it, that takes its place, and the user goes on seeing
 * what he saw.
 */
export async function followPopups<T>(name: string, tabId: number, work: () => Promise<T>): Promise<T> {
  const { windowId } = await chrome.tabs.get(tabId);
  const [front] = await chrome.tabs.query({ windowId, active: true });
  let isOpening = false;
  let opened: chrome.tabs.Tab | undefined;
  // The new tab itself may name another one as its opener. The debugger tells beforehand who it is.
  const expect = (source: chrome.debugger.Debuggee, method: string) => {
    if (source.tabId === tabId && method === 'Page.windowOpen') isOpening = true;
  };
  const notice = (tab: chrome.tabs.Tab) => {
    if (isOpening) opened = tab;
    isOpening = false;
  };
  chrome.debugger.onEvent.addListener(expect);
  chrome.tabs.onCreated.addListener(notice);
  try {
    const answer = await work();
    await new Promise((resolve) => setTimeout(resolve, POPUP_MS));
    return answer;
  } finally {
    chrome.debugger.onEvent.removeListener(expect);
    chrome.tabs.onCreated.removeListener(notice);
    if (opened?.id !== undefined) {
      await rememberStudioTab(name, opened.id);
      if (front?.id !== undefined && front.id !== tabId) await chrome.tabs.update(front.id, { active: true });
    }
  }
}

/** As long as a page takes to open another one after a click. */
const POPUP_MS = 300;
