/// <reference types="chrome" />
import { debugTab } from './debugTab';
import { StudioLink } from './StudioLink';
import { leaveStudioTab, listTabs } from './studioTabs';

const link = new StudioLink({
  listTabs,
  leaveTab: async ({ tab }) => {
    await leaveStudioTab(tab);
    return undefined;
  },
  debug: debugTab,
  hasCookie: async ({ url, name }) => Boolean(await chrome.cookies.get({ url, name })),
});

// The browser ends this worker whenever it is idle. The alarm wakes it, to look whether the studio is there again.
const ALARM = 'look for the studio';
void chrome.alarms.create(ALARM, { periodInMinutes: 0.5 });
chrome.alarms.onAlarm.addListener(() => void link.open());
chrome.runtime.onStartup.addListener(() => void link.open());
void link.open();

/** The popup asks how the link stands, and has it made anew with another token. */
chrome.runtime.onMessage.addListener((message: { anew: boolean }, _sender, answer) => {
  void link
    .open(message)
    .then(() => link.settled())
    .then(answer);
  return true;
});
