/*
 * Provides the tools that concern the tab as a whole: listing tabs, opening an address, running
 * code and taking a picture. Where the context limits the sites, the list is stripped of what
 * other sites show and a picture is refused if a frame holds one; without a limit both answer in
 * full. The picture is the one answer that is not text.
 */
import { z } from 'zod';
import type { BrowserTab } from '../../protocol';
import { showsOtherSites } from '../page/showsOtherSites';
import type { StudioTab } from '../StudioTab';
import { siteOf } from '../sites';
import { type BrowserTool, defineTool } from './BrowserTool';

const listTabs = defineTool({
  name: 'list_tabs',
  description:
    'Lists the tabs that are open in the user\'s browser. Those with "studioTab" are the studio\'s own.',
  input: z.object({}),
  async run(_, { browser, sites }) {
    const tabs = await browser.ask('listTabs', undefined);
    return sites ? tabs.map((tab) => withoutSecrets(tab, sites)) : tabs;
  },
});

/** Titles and addresses tell of mails and give access to documents: of other sites only the host is named. */
function withoutSecrets(tab: BrowserTab, sites: readonly string[]) {
  const site = siteOf(tab.url);
  if (site && sites.includes(site)) return tab;
  const { title: _, url: __, ...rest } = tab;
  return { ...rest, host: site };
}

const navigate = defineTool({
  name: 'navigate',
  description:
    "Opens a web address in the studio's own tab of the user's browser, where the user is signed in to his sites. All other tools work on that tab. The user is asked once for each site.",
  input: z.object({
    url: z.string(),
    newTab: z.boolean().optional().describe('Keeps the present page open and goes on in another tab'),
  }),
  async run({ url, newTab }, { tab }) {
    // Has to come before open, which would otherwise load the address in the tab that is to be
    // kept.
    if (newTab) await tab.leave();
    return tab.open(url);
  },
});

const injectScript = defineTool({
  name: 'inject_script',
  description:
    'Runs JavaScript in the page, as the body of an async function, and answers what it returns. Needs an explicit return.',
  input: z.object({ code: z.string() }),
  async run({ code }, { tab }) {
    // Only null and undefined bring the hint; 0, false and an empty text are answers.
    return (await tab.runBody(code)) ?? 'The script has returned nothing: end it with a return statement.';
  },
});

const OTHER_SITES =
  'The page shows another site in a frame, which the user may not have allowed. Read the text instead, or remove the frame with inject_script before.';

/**
 * Made without defineTool, which would wrap the picture in a text answer.
 */
const screenshot: BrowserTool = {
  name: 'screenshot',
  description: 'A picture of the visible part of the page. Large and slow: read the text where that will do.',
  input: z.object({}),
  async run(_, { tab, sites }) {
    const checkFrames = async () => {
      if (sites && (await showsOtherSites(tab, sites))) throw new Error(OTHER_SITES);
    };
    // Frames are checked on both sides of the capture: if one of another site has loaded
    // meanwhile, the second check throws and the picture is not handed out.
    const data = await tab.whileHere(async () => {
      await checkFrames();
      const picture = await takePicture(tab);
      await checkFrames();
      return picture;
    });
    return [{ type: 'image', data, mimeType: 'image/jpeg' }];
  },
};

async function takePicture(tab: StudioTab): Promise<string> {
  // The browser draws a tab in the background only for who films it.
  await tab.send('Page.startScreencast', { format: 'jpeg', quality: 1 }).catch(() => undefined);
  // Frames of the screencast are not used, hence its lowest quality; the picture that counts is
  // taken on its own at 70. The screencast is stopped even if that fails, and the failure still
  // reaches the caller.
  try {
    const picture = { format: 'jpeg', quality: 70 };
    return (await tab.send<{ data: string }>('Page.captureScreenshot', picture)).data;
  } finally {
    await tab.send('Page.stopScreencast').catch(() => undefined);
  }
}

export const tabTools: BrowserTool[] = [listTabs, navigate, injectScript, screenshot];
