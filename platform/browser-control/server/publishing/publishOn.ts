import { setTimeout as sleep } from 'node:timers/promises';
import { fillInput } from '../page/fillInput';
import { pasteArticle } from '../page/pasteArticle';
import { pressButton } from '../page/pressButton';
import type { StudioTab } from '../StudioTab';
import type { Finish, PublishingPlatform } from './platforms';

export interface PublishResult {
  target: string;
  success: boolean;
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
const CONFIRMATION_MS = 10_000;

/** Does in the platform's editor what a user would do. Only what the site itself confirms counts as done. */
export async function publishOn(
  platform: PublishingPlatform,
  { title, html, text }: RichArticle,
  mode: 'draft' | 'direct',
  tab: StudioTab,
): Promise<PublishResult> {
  const { id: target, name } = platform;
  await tab.open(await findEditor(platform, tab));
  const isThere = (selectors: string[]) => selectors.every((selector) => document.querySelector(selector));
  if (!(await until(tab, () => tab.run(isThere, [platform.title, platform.text]), EDITOR_MS))) {
    throw new Error(`没有找到${name}的编辑器：请在浏览器里看看，可能需要登录或验证。`);
  }
  await tab.run(fillInput, platform.title, title);
  await tab.run(pasteArticle, platform.text, html, text);

  const finish = (mode === 'direct' && platform.direct) || platform.draft;
  await press(finish, platform, tab);
  if (finish !== platform.draft) return { target, success: true };
  const draftUrl = await tab.run(() => location.href);
  if (mode === 'draft') return { target, success: true, draftUrl };
  const error = `草稿已保存。${name}发表前要由管理员扫码确认：请在浏览器里完成。`;
  return { target, success: false, error, draftUrl };
}

async function findEditor({ name, editor, startPage }: PublishingPlatform, tab: StudioTab): Promise<string> {
  if (!startPage) return editor;
  const { url } = await tab.open(startPage);
  const token = new URL(url).searchParams.get('token');
  if (!token) throw new Error(`${name}要求重新登录：请在浏览器里登录。`);
  return editor.replace('{token}', encodeURIComponent(token));
}

async function press(
  { buttons, confirmed }: Finish,
  { name, text }: PublishingPlatform,
  tab: StudioTab,
): Promise<void> {
  for (const button of buttons) {
    if (!(await until(tab, () => tab.run(pressButton, button), BUTTON_MS))) {
      throw new Error(`${name}的页面上没有“${button}”按钮：请在浏览器里完成。`);
    }
  }
  // The article's own words prove nothing.
  const readRest = (editor: string) => {
    const own = document.querySelector<HTMLElement>(editor)?.innerText;
    const all = document.body.innerText;
    return `${location.href}\n${own ? all.replace(own, '') : all}`;
  };
  const isConfirmed = await until(
    tab,
    async () => confirmed.test(await tab.run(readRest, text)),
    CONFIRMATION_MS,
  );
  if (!isConfirmed) throw new Error(`${name}没有确认：请在浏览器里看看文章是否已保存。`);
}

async function until(tab: StudioTab, check: () => Promise<boolean>, limitMs: number): Promise<boolean> {
  const deadline = Date.now() + limitMs;
  while (Date.now() < deadline) {
    // While the page changes to another one it cannot be asked.
    if (await check().catch(() => false)) return true;
    tab.signal?.throwIfAborted();
    await sleep(250);
  }
  return false;
}
