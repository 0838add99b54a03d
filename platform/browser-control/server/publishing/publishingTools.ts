import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { messageOf } from '../../../errors';
import { withKeyedLock } from '../../../files';
import { openPublic } from '../../../network';
import { LONGEST_PUBLISHING_MS } from '../../protocol';
import type { Browser } from '../BrowserLink';
import { repeatWhenBack } from '../repeatWhenBack';
import { StudioTab } from '../StudioTab';
import { defineTool } from '../tools/BrowserTool';
import { PUBLISHING_PLATFORMS, type PublishingPlatform } from './platforms';
import { type PublishResult, publishOn, type RichArticle } from './publishOn';
import { PICTURE_IN_TEXT, toArticleHtml } from './toArticleHtml';

/** Before the caller gives up, who would not learn then which platforms have the article. */
const LONGEST_MS = LONGEST_PUBLISHING_MS - 15_000;
const TOO_SLOW = '平台太慢，文章没有发出。';
const LEAVING_MS = 10_000;
const COVER_MS = 10_000;
const LARGEST_COVER = 20 * 1024 ** 2;

/** Whoever gets no answer would take the user for signed out: a browser that has just started may link twice. */
const isSignedIn = ({ signIn }: PublishingPlatform, browser: Browser, signal: AbortSignal) =>
  repeatWhenBack(() => browser.ask('hasCookie', signIn, signal));

const checkAuth = defineTool({
  name: 'check_auth',
  description: 'Tells on which publishing platforms the user is signed in.',
  input: z.object({}),
  run: async (_, { browser, signal }) => ({
    platforms: await Promise.all(
      PUBLISHING_PLATFORMS.map(async (platform) => ({
        id: platform.id,
        name: platform.name,
        isAuthenticated: await isSignedIn(platform, browser, signal),
      })),
    ),
  }),
});

const ArticleInput = z.object({
  title: z.string().default(''),
  markdown: z.string(),
  coverImage: z.string().optional().describe('Web address, or one of those in imageData'),
  imageData: z
    .array(z.object({ originalPath: z.string(), base64: z.string(), mimeType: z.string() }))
    .optional()
    .describe('Files behind the addresses in the text'),
});

const publishArticle = defineTool({
  name: 'publish_article',
  description: 'Saves an article as a draft on the platforms that check_auth names, or publishes it there.',
  input: z.object({
    targets: z.array(z.string()).min(1).describe('Ids of platforms'),
    mode: z.enum(['draft', 'direct']).default('draft'),
    article: ArticleInput,
  }),
  async run({ targets, mode, article }, { browser, signal }) {
    const chosen = await browser.findChosen(signal);
    const rich = enrich(article);
    // Whoever needs it hears of a failure, which may come before.
    rich.catch(() => undefined);
    const late = AbortSignal.timeout(LONGEST_MS);
    const end = AbortSignal.any([signal, late]);
    const publish = async (platform: PublishingPlatform): Promise<PublishResult> => {
      end.throwIfAborted();
      if (!(await isSignedIn(platform, chosen, end))) throw new Error(`没有登录${platform.name}。`);
      const ready = await rich;
      const tab = `publish ${platform.id} ${randomUUID()}`;
      try {
        return await publishOn(platform, ready, mode, new StudioTab(chosen, tab, end));
      } finally {
        // The page is the user's now, who may go on there.
        await new StudioTab(chosen, tab, AbortSignal.timeout(LEAVING_MS)).leave().catch(() => undefined);
      }
    };
    const publishInTurn = async (target: string): Promise<PublishResult> => {
      const platform = PUBLISHING_PLATFORMS.find(({ id }) => id === target);
      if (!platform) return { target, success: false, error: `没有这个平台：${target}` };
      try {
        // An editor may keep one unfinished article for all its tabs.
        return await withKeyedLock(`publish ${target}`, () => publish(platform));
      } catch (error) {
        return { target, success: false, error: late.aborted ? TOO_SLOW : messageOf(error) };
      }
    };
    return { results: await Promise.all([...new Set(targets)].map(publishInTurn)) };
  },
});

/** The platforms have no place for a cover that all would share: they take the first picture of the text. */
async function enrich(article: z.output<typeof ArticleInput>): Promise<RichArticle> {
  const { title, markdown, coverImage, imageData = [] } = article;
  const text = { title, text: markdown };
  const fileOf = (address: string) => imageData.find(({ originalPath }) => originalPath === address)?.base64;
  const first = PICTURE_IN_TEXT.exec(markdown)?.[2] ?? '';
  const cover = coverImage && fileOf(coverImage);
  const isFirst = coverImage === first || (cover && cover === fileOf(first));
  if (!coverImage || isFirst) return { ...text, html: toArticleHtml({ markdown, imageData }) };
  const pictures = cover ? imageData : [await readCover(coverImage), ...imageData];
  return {
    ...text,
    html: toArticleHtml({ markdown: `![](${coverImage})\n\n${markdown}`, imageData: pictures }),
  };
}

/** From the web alone: whoever wrote the article may have named what only the user's own network shows. */
async function readCover(address: string) {
  const pieces: Buffer[] = [];
  let size = 0;
  let mimeType = '';
  try {
    const answer = await openPublic(address, AbortSignal.timeout(COVER_MS));
    mimeType = answer.headers['content-type'] ?? '';
    for await (const piece of answer) {
      size += piece.length;
      if (!mimeType.startsWith('image/') || size > LARGEST_COVER) break;
      pieces.push(piece);
    }
  } catch (cause) {
    throw new Error(`封面图片无法读取：${address}`, { cause });
  }
  if (!mimeType.startsWith('image/')) throw new Error(`封面图片无法读取：${address}`);
  if (size > LARGEST_COVER) throw new Error('封面图片太大。');
  return { originalPath: address, base64: Buffer.concat(pieces).toString('base64'), mimeType };
}

export const publishingTools = [checkAuth, publishArticle];
