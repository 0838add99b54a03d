import { randomUUID } from 'node:crypto';
import { rm, stat, writeFile } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { SOCIAL_PLATFORMS, type SocialPlatform } from '../../../common/collectors';
import { makeFolder, renameWhenFree } from '../../../platform/files';
import { request, saveBody } from '../../remote';
import { type PageScriptResult, withPage } from '../browser';
import { assertNotCancelled } from '../pause';
import { uniqueFilePath } from './fileNames';
import { assertHttps, assertMediaUrl } from './mediaAddresses';

type MediaKind = 'video' | 'image';

interface MediaDownload {
  url: string;
  /** Without the right ending it gets one, and a number where the name is taken. */
  plannedPath: string;
  kind: MediaKind;
  /** The page on which a visitor would see the file. */
  referer: string;
  signal: AbortSignal;
}

const BROWSER =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/131.0.0.0 Safari/537.36';
const ANSWER_MS = 30_000;
/** Shorter ones are error pages and placeholders. */
const SMALLEST: Record<MediaKind, number> = { video: 10_000, image: 512 };
const LARGEST_IN_PAGE = 80 * 1024 * 1024;
const IN_PAGE_MS = 5 * 60_000;

/** A file of a post, in either way; the address comes from a page. */
export async function downloadPostMedia(
  platform: SocialPlatform,
  { url, ...file }: Omit<MediaDownload, 'referer'>,
): Promise<string> {
  const { home: referer } = SOCIAL_PLATFORMS[platform];
  const download = { ...file, url: assertMediaUrl(platform, url), referer };
  return downloadMediaDirect(download).catch(() => downloadMediaViaBrowser(download));
}

/** Fetches a file as a browser would, and answers where it lies. */
export async function downloadMediaDirect(download: MediaDownload): Promise<string> {
  const { url, referer, signal } = download;
  assertNotCancelled(signal);
  try {
    const headers = { Referer: referer, 'User-Agent': BROWSER, Accept: '*/*', Range: 'bytes=0-' };
    const safely = { publicOnly: true, checkHop: assertHttps };
    const response = await request(url, { headers, ...safely, signal, headersWithin: ANSWER_MS });
    if (!response.ok) {
      await response.body?.cancel();
      throw new Error(`HTTP ${response.status}`);
    }
    return await storeMedia(download, response.headers.get('content-type'), (file) =>
      saveBody(response, file),
    );
  } catch (error) {
    assertNotCancelled(signal);
    throw error;
  }
}

/** Has the page fetch it, with the user's cookies: some files are for signed-in visitors alone. */
export async function downloadMediaViaBrowser(download: MediaDownload): Promise<string> {
  const { url, referer, signal } = download;
  const params = { url, page: referer, max_bytes: LARGEST_IN_PAGE };
  const result = await withPage('common', signal, (page) =>
    page.injectScriptFile('fetch_media.js', params, IN_PAGE_MS),
  );
  assertNotCancelled(signal);
  const bytes = readFetched(result);
  return storeMedia(download, String(result.contentType ?? ''), (file) => writeFile(file, bytes));
}

function readFetched({ status, message, base64 }: PageScriptResult): Buffer {
  if (status === 'success' && typeof base64 === 'string') return Buffer.from(base64, 'base64');
  throw new Error(typeof message === 'string' && message ? message : 'Browser fetch failed');
}

/** The file gets its name once it is complete and is what it should be. */
async function storeMedia(
  { plannedPath, kind }: MediaDownload,
  contentType: string | null,
  write: (file: string) => Promise<void>,
): Promise<string> {
  const type = contentType ?? '';
  const folder = dirname(plannedPath);
  await makeFolder(folder);
  const unfinished = join(folder, `.${randomUUID()}.tmp`);
  try {
    await write(unfinished);
    const { size } = await stat(unfinished);
    if (size < SMALLEST[kind]) throw new Error(`Downloaded file too small (${size} bytes)`);
    if (/text\/html|application\/json/i.test(type)) throw new Error(`Unexpected content-type: ${type}`);
    const path = uniqueFilePath(withEnding(plannedPath, endingFor(type, kind)));
    await renameWhenFree(unfinished, path);
    return path;
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => undefined);
    throw error;
  }
}

const ENDINGS: readonly [type: RegExp, ending: string][] = [
  [/jpe?g/i, '.jpg'],
  [/png/i, '.png'],
  [/webp/i, '.webp'],
  [/mp4|video/i, '.mp4'],
  [/image/i, '.jpg'],
];

function endingFor(type: string, kind: MediaKind): string {
  const [, ending] = ENDINGS.find(([types]) => types.test(type)) ?? [];
  return ending ?? (kind === 'video' ? '.mp4' : '.jpg');
}

function withEnding(path: string, ending: string): string {
  return path.slice(0, path.length - extname(path).length) + ending;
}
