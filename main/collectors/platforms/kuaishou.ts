/*
 * Collects Kuaishou posts from pasted links and downloads their media. Links are first reduced to
 * unique entries, then each page is opened in the browser and a script reads it; the answer is
 * checked strictly before it becomes an item. The download job later works from those items alone
 * and does not open the pages again. Collecting goes one link at a time and needs a browser that
 * is ready and signed in.
 */
import {
  type CollectMediaItem,
  type CollectReadiness,
  type KsCollectedItem,
  type KsCollectInput,
  type KsPhotoPreview,
  SOCIAL_PLATFORMS,
} from '../../../common/collectors';
import { messageOf } from '../../../common/errors';
import { presentFields } from '../../../common/json';
import { translateMain } from '../../requests';
import { checkBrowser, type PageScriptResult, withPage } from '../browser';
import { failureText } from '../failureText';
import { datedName, downloadPostMedia } from '../files';
import { type JobRun, type Listener, PostDownloadService } from '../jobs';
import {
  clampLimit,
  isLink,
  numberIn,
  readLinked,
  reasonOf,
  recordOf,
  recordsIn,
  splitShareText,
  textIn,
} from '../reading';

const SCRIPTS = 'ks';
const { home } = SOCIAL_PLATFORMS.kuaishou;
/** What share texts hold besides the link has other forms. */
const PHOTO_ID = /^3x[\da-z]{13}$/i;

interface KsLink {
  /**
   * The piece as it was pasted, which may be a bare id and not a link.
   */
  rawUrl: string;
  /**
   * Empty when the link does not show the id.
   */
  photoId: string;
  /** It has to be opened as it is written: only the browser knows where it leads. */
  needsNavigate: boolean;
}

/** Films and sets of pictures by their links. */
export class KsDownloadService extends PostDownloadService<KsCollectedItem> {
  constructor() {
    super('kuaishou', 'ks-download');
  }

  async checkReady(): Promise<CollectReadiness> {
    const browser = await checkBrowser();
    // Without a browser the sign-in cannot be checked, so its own answer is passed on.
    if (!browser.ready) return browser;
    const answer = await withPage(SCRIPTS, undefined, async (page) => {
      await page.callMcpNavigate(home);
      return page.injectScriptFile('ks_check_login_status.js', {});
    });
    // Only an explicit true counts as signed in; a missing field or a failed script leads to the
    // sign-in message.
    if (answer.logged_in === true) return browser;
    const message = reasonOf(answer, translateMain('socialCollect.ready.signInKuaishou'));
    return { ready: false, mcpConnected: true, needsSignIn: true, message };
  }

  async collectItems(
    { linksText, limit }: KsCollectInput,
    window?: Listener,
    signal?: AbortSignal,
  ): Promise<KsCollectedItem[]> {
    this.tellCollecting(window, 0, 1, '检查连接');
    await this.assertReady();
    // Repeats are gone before the cut, so they do not use up the limit.
    const links = parseKsLinks(linksText).slice(0, clampLimit(limit));
    const items: KsCollectedItem[] = [];
    for (const [index, { rawUrl, photoId, needsNavigate }] of links.entries()) {
      this.tellCollecting(window, index + 1, links.length, photoId || rawUrl);
      // Nothing here catches what readLinked throws: a rejection ends the loop, and the items read
      // so far are not returned.
      const item = await readLinked(rawUrl, signal, async () => {
        const answer = await withPage(SCRIPTS, signal, async (page) => {
          // With a known id the plain post page is opened, whatever extras the pasted link had.
          // The script still gets the pasted text as detail_url.
          await page.callMcpNavigate(needsNavigate ? rawUrl : photoPage(photoId));
          const params = { photo_id: photoId, detail_url: rawUrl };
          return page.injectScriptFile('ks_get_photo_detail.js', params);
        });
        if (answer.status !== 'success') throw new Error(reasonOf(answer, failureText('detail')));
        const found = mapKsPhotoDetail(answer);
        // An empty media list passes the payload check, so it is turned away here.
        if (found.media.length === 0) throw new Error(failureText('noMedia'));
        return found;
      });
      items.push(item);
    }
    return items;
  }

  protected runJob(items: readonly KsCollectedItem[], run: JobRun): Promise<void> {
    return this.downloadEach(items, run, {
      idOf: ({ preview }) => preview.photoId,
      labelOf: ({ preview }) => preview.title,
      async download({ preview, media }) {
        const paths: string[] = [];
        // Decides whether a lost cover matters: beside a film or pictures it is an extra, alone it
        // is the whole post.
        const isOnlyCover = media.every(({ type }) => type === 'cover');
        for (const [index, item] of media.entries()) {
          try {
            paths.push(await downloadItemMedia(preview, item, index + 1, run));
          } catch (error) {
            // A post with a film and a cover keeps the film when the cover fails. An abort has to
            // be rethrown, or stopping the job would look like a missing cover and the loop would
            // go on.
            if (item.type !== 'cover' || isOnlyCover || run.signal.aborted) throw error;
            console.warn(`[KsDownload] The cover of ${preview.photoId} is missing:`, messageOf(error));
          }
        }
        return { id: preview.photoId, title: preview.title, paths };
      },
    });
  }
}

export const ksDownloadService = new KsDownloadService();

export function photoPage(photoId: string): string {
  return `${home}short-video/${photoId}`;
}

/** The posts that a text names, each once. */
export function parseKsLinks(text = ''): KsLink[] {
  // Keyed by the id, or by the whole piece where no id shows. The first link to a post wins, and
  // the Map keeps the order of the text.
  const links = new Map<string, KsLink>();
  for (const piece of splitShareText(text)) {
    // Other words of a share text are skipped; a bare id is 3x and 13 more letters or digits.
    if (!isLink(piece) && !PHOTO_ID.test(piece)) continue;
    const [, inPath, inQuery] = /short-video\/([^/?#]+)|[?&]photoId=([^&#]+)/i.exec(piece) ?? [];
    // The path wins over the query, so short-video/3xabc?from=1 gives 3xabc. A link with neither
    // gives an empty id, and a piece that is no link is itself the id.
    const photoId = inPath ?? inQuery ?? (isLink(piece) ? '' : piece);
    const isShort = /^https?:\/\/(v\.kuaishou\.com\/|[^/]*kuaishou(app)?\.com\/f\/)/i.test(piece);
    const key = photoId || piece;
    // A short link is opened as written even if an id was found in it.
    if (!links.has(key)) links.set(key, { rawUrl: piece, photoId, needsNavigate: isShort || !photoId });
  }
  return [...links.values()];
}

function mapKsPhotoDetail(answer: PageScriptResult): KsCollectedItem {
  const item = recordOf(answer.item);
  const photoId = textIn(item, 'photoId');
  // One bad entry rejects the whole answer, so the cast of entry.type below rests on this check.
  if (!photoId || !isMediaList(answer.media)) {
    throw new Error(reasonOf(answer, 'Invalid ks_get_photo_detail script payload'));
  }
  const media = recordsIn(answer.media).map((entry): CollectMediaItem => {
    const url = textIn(entry, 'url') ?? '';
    const index = numberIn(entry, 'index');
    const type = entry.type as CollectMediaItem['type'];
    return presentFields({ type, url, rawUrl: textIn(entry, 'rawUrl') ?? url, index });
  });
  const detailUrl = textIn(item, 'detailUrl');
  // Any other value ends up as 'unknown' in the preview.
  const photoType = (['video', 'atlas'] as const).find((type) => type === item.photoType);
  const preview: KsPhotoPreview = {
    photoId,
    title: textIn(item, 'title') ?? photoId,
    author: textIn(item, 'author') ?? 'unknown',
    authorId: textIn(item, 'authorId'),
    coverUrl: media.find(({ type }) => type === 'cover')?.url,
    detailUrl: detailUrl?.startsWith('http') ? detailUrl : photoPage(photoId),
    photoType: photoType ?? 'unknown',
    publishedAt: textIn(item, 'publishedAt'),
  };
  return { preview: presentFields(preview), media };
}

function isMediaList(list: unknown): boolean {
  // The equal lengths show that recordsIn left no entry out. An empty list passes; index may be
  // absent but not of another type.
  return (
    Array.isArray(list) &&
    recordsIn(list).length === list.length &&
    recordsIn(list).every(
      ({ type, url, index }) =>
        ['video', 'image', 'cover'].includes(String(type)) &&
        typeof url === 'string' &&
        url.startsWith('https://') &&
        (index === undefined || typeof index === 'number'),
    )
  );
}

async function downloadItemMedia(
  post: KsPhotoPreview,
  { type, url, index }: CollectMediaItem,
  position: number,
  { place, signal }: JobRun,
): Promise<string> {
  const kind = type === 'video' ? 'video' : 'image';
  // The index from the page wins, even 0; otherwise the place in the list counts from 1, covers
  // included. A third picture without an index becomes 3.jpg, a cover cover.jpg, each passed
  // through datedName.
  const number = type === 'cover' ? 'cover' : (index ?? position);
  const name = datedName(post, `${number}.${kind === 'video' ? 'mp4' : 'jpg'}`);
  const plannedPath = place.plan(`assets/${kind}s/kuaishou/${name}`, name);
  // The name comes from the path that the download returns, not from the planned one.
  return place.nameOf(await downloadPostMedia('kuaishou', { url, plannedPath, kind, signal }));
}
