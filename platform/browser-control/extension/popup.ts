/// <reference types="chrome" />
import type { LinkState } from './StudioLink';

const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const token = find<HTMLInputElement>('#token');
const state = find('#state');

document.documentElement.lang = chrome.i18n.getUILanguage();
find('#hint').textContent = chrome.i18n.getMessage('whereTokenIs');

/**
 * The worker answers only once the link has settled, so "connecting" stands in the popup until
 * then.
 */
async function connect(anew: boolean): Promise<void> {
  show('connecting');
  show(await chrome.runtime.sendMessage<{ anew: boolean }, LinkState>({ anew }));
}

function show(now: LinkState): void {
  state.dataset.state = now;
  // The state's name is also the key of its text in the extension's messages.
  state.textContent = chrome.i18n.getMessage(now);
}

find('form').onsubmit = async (event) => {
  event.preventDefault();
  // Stored before the worker is asked: the message carries only `anew`, not the token.
  await chrome.storage.local.set({ token: token.value.trim() });
  await connect(true);
};

const stored = await chrome.storage.local.get<{ token?: string }>('token');
token.value = stored.token ?? '';
await connect(false);
