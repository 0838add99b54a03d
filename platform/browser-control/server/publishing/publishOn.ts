import { setTimeout as sleep } from 'node:timers/promises';
import { BrowserAway, LinkLost } from '../BrowserLink';
import { fillInput } from '../page/fillInput';
import { pasteArticle } from '../page/pasteArticle';
import { pressButton } from '../page/pressButton';
import { readWithout } from '../page/readWithout';
import { repeatWhenBack } from '../repeatWhenBack';
import type { StudioTab } from '../StudioTab';
import type { Finish, PublishingPlatform } from './platforms';

export interface PublishResult {
  target: string;
  success: boolean;
  /** The button was pressed, and no confirmation came: the article may be there. */
  uncertain?: true;
  error?: string;
  draftUrl?: string;
}

export interface RichArticle {
  title: string;
  html: string;
  text: string;
}

const EDITOR_MS = 15_000;
const BUTTON_MS = 5000;
const CONFIRMATION_MS = 60_000;

/** Does in the platform's editor what a user would do. Only what the site itself confirms counts as done. */
export async function publishOn(
  platform: PublishingPlatform,
  { title, html, text }: RichArticle,
  mode: 'draft' | 'direct',
  tab: StudioTab,
): Promise<PublishResult> {
  const { id: target, name } = platform;
  await repeatWhenBack(async () => tab.open(await findEditor(platform, tab)));
  const isThere = (selectors: string[]) => selectors.every((selector) => document.querySelector(selector));
  if (!(await until(tab, () => tab.run(isThere, [platform.title, platform.text]), EDITOR_MS))) {
    throw new Error(`没有找到${name}的编辑器：请在浏览器里看看，可能需要登录或验证。`);
  }
  await repeatWhenBack(() => tab.run(fillInput, platform.title, title));
  const finish = (mode === 'direct' && platform.direct) || platform.draft;
  await repeatWhenBack(() => tab.run(pasteArticle, platform.text, html, text)).catch((error) => {
    // The page may have it, and saves by itself.
    const isUnknown = error instanceof BrowserAway || error instanceof LinkLost || tab.signal?.aborted;
    if (finish.buttons.length > 0 || !isUnknown) throw error;
  });
  await press(finish.buttons, platform, tab);
  const address = await waitForConfirmation(finish, platform, title, tab);
  if (!address) {
    const error = `${name}没有确认。页面还在浏览器里打开着：请先去那里看看。`;
    return { target, success: false, uncertain: true, error };
  }
  if (finish !== platform.draft) return { target, success: true };
  if (mode === 'draft') return { target, success: true, draftUrl: address };
  const error = `草稿已保存。${name}发表前要由管理员扫码确认：请在浏览器里完成。`;
  return { target, success: false, error, draftUrl: address };
}

async function findEditor({ name, editor, startPage }: PublishingPlatform, tab: StudioTab): Promise<string> {
  if (!startPage) return editor;
  const { url } = await tab.open(startPage);
  const token = new URL(url).searchParams.get('token');
  if (!token) throw new Error(`${name}要求重新登录：请在浏览器里登录。`);
  return editor.replace('{token}', encodeURIComponent(token));
}

/** Fails as long as surely nothing was pressed. */
async function press(buttons: string[], { name }: PublishingPlatform, tab: StudioTab): Promise<void> {
  for (const [index, button] of buttons.entries()) {
    const pressOnce = () =>
      // The link broke, or the page went on to another one: by then it may have been pressed, and once is enough.
      tab.run(pressButton, button).catch((error) => (error instanceof BrowserAway ? error : true));
    const pressed = await until(tab, pressOnce, BUTTON_MS);
    if (pressed === true) continue;
    if (index > 0) return;
    throw pressed || new Error(`${name}的页面上没有“${button}”按钮：请在浏览器里完成。`);
  }
}

/** The address of the page that confirms the article. Nothing when none does, whatever the reason. */
function waitForConfirmation(
  { words, path }: Finish,
  { text }: PublishingPlatform,
  title: string,
  tab: StudioTab,
): Promise<string | undefined> {
  const check = async () => {
    const page = await tab.run(readWithout, text, title);
    // The user may have opened another article in this tab.
    const isArticle = page.showsTitle && path?.test(new URL(page.address).pathname);
    const rest = words?.test(title) ? page.rest.replaceAll(title, '') : page.rest;
    return isArticle || words?.test(rest) ? page.address : undefined;
  };
  return until(tab, check, CONFIRMATION_MS).catch(() => undefined);
}

/** What `check` finds in time. */
async function until<Found>(
  tab: StudioTab,
  check: () => Promise<Found>,
  limitMs: number,
): Promise<Found | undefined> {
  const deadline = Date.now() + limitMs;
  while (Date.now() < deadline) {
    // While the page changes to another one it cannot be asked.
    const found = await check().catch(() => undefined);
    if (found) return found;
    tab.signal?.throwIfAborted();
    await sleep(250);
  }
  return undefined;
}
