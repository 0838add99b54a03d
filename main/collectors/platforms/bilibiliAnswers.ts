import type { BiliPageItem } from '../../../common/collectors';
import { isPlainObject, presentFields, textOf } from '../../../common/json';
import { stripTags } from '../../../common/text';
import type { PageScriptResult } from '../browser';
import { withHttps } from '../files';
import { numberIn, reasonOf, recordsIn, textIn } from '../reading';
import { videoPage } from './bilibiliAddresses';

// What the page scripts answer, as videos and their parts.

export interface BiliListRow {
  bvid: string;
  title: string;
  author: string;
  coverUrl?: string;
  publishedAt?: string;
}

export function parseBiliListRows({ data }: PageScriptResult, limit: number): BiliListRow[] {
  // Rows without a bvid go before the cut, so the limit counts usable rows only.
  return recordsIn(data)
    .flatMap((row): BiliListRow | [] => {
      const bvid = textIn(row, 'bvid');
      if (!bvid) return [];
      // Searches mark the words that they have found.
      const title = typeof row.title === 'string' ? stripTags(row.title).trim() : bvid;
      return presentFields({
        bvid,
        title,
        author: textIn(row, 'author') ?? 'unknown',
        coverUrl: normalizeBiliCoverUrl(row.pic),
        publishedAt: textOf(row.date) ?? textOf(row.time)?.slice(0, 10),
      });
    })
    .slice(0, limit);
}

/** The parts of a video. */
export function parseBiliPages(result: PageScriptResult): BiliPageItem[] {
  // Stricter than the list: anything but 'success' is a failure, with the script's reason where it
  // gives one.
  if (result.status !== 'success') throw new Error(reasonOf(result, 'bilibili_pages failed'));
  const bvid = textIn(result, 'bvid');
  if (!bvid) throw new Error('Missing bvid in pages payload');
  const { pages, authorMid, publishedAt } = result;
  if (!Array.isArray(pages) || pages.length === 0) throw new Error(`No pages for ${bvid}`);
  // What all parts have in common; each part below adds its own number, cid and key.
  const video = {
    bvid,
    title: textIn(result, 'title') ?? bvid,
    author: textIn(result, 'author') ?? 'unknown',
    authorMid: typeof authorMid === 'number' ? authorMid : undefined,
    publishedAt: textOf(publishedAt),
    coverUrl: normalizeBiliCoverUrl(result.coverUrl),
  };
  // One faulty entry refuses the whole video, so a part cannot go missing unnoticed.
  return pages.map((entry: unknown, index) => {
    if (!isPlainObject(entry)) throw new Error('Invalid page entry');
    // Without a number of its own, a part is counted by its place: the third entry is page 3.
    const page = typeof entry.page === 'number' ? entry.page : index + 1;
    const cid = numberIn(entry, 'cid') ?? 0;
    // The request for the stream addresses needs the cid, so a part without one could not be
    // downloaded.
    if (cid <= 0) throw new Error(`Invalid cid for ${bvid} p${page}`);
    const partTitle = textIn(entry, 'partTitle') ?? `P${page}`;
    const detailUrl = videoPage(bvid, page);
    return presentFields({ ...video, cid, page, partTitle, detailUrl, key: `${bvid}_p${page}` });
  });
}

/**
 * `format` decides which addresses exist: a separate audioUrl comes with 'dash' alone.
 */
export type BiliPlayurl =
  { format: 'progressive'; videoUrl: string } | { format: 'dash'; videoUrl: string; audioUrl: string };

/** Where the film lies, in one file or as picture and sound. */
export function parseBiliPlayurl(result: PageScriptResult): BiliPlayurl {
  if (result.status !== 'success') throw new Error(reasonOf(result, 'bilibili_playurl failed'));
  const [videoUrl, audioUrl] = [textIn(result, 'videoUrl'), textIn(result, 'audioUrl')];
  switch (result.format) {
    case 'dash':
      // Both streams are required here, as the merge later takes the two together.
      if (!videoUrl || !audioUrl) throw new Error('Missing DASH stream URLs');
      return { format: 'dash', videoUrl, audioUrl };
    case 'progressive':
      if (!videoUrl) throw new Error('Missing progressive URL');
      return { format: 'progressive', videoUrl };
    default:
      throw new Error('Invalid playurl format');
  }
}

function normalizeBiliCoverUrl(address: unknown): string | undefined {
  const url = withHttps('bilibili', textOf(address) ?? '');
  // Text that neither parses as an address nor starts with http is left out, so the item has no
  // cover instead of a broken one.
  return URL.canParse(url) || url.startsWith('http') ? url : undefined;
}
