/*
 * Resolves pasted share links or bare share ids into films through a configured web service, then
 * downloads the chosen films directly. Collecting goes link by link and gathers results and
 * failures side by side, so one bad link does not cost the others. A link passes from
 * parseChannelsLinks through fetchParseApiBody to parseChannelsFeed, which yields an item with a
 * checked media address. The later job needs nothing but these items.
 */
import { createHash } from 'node:crypto';
import type { ChannelsCollectResult } from '../../../bridge';
import {
  type ChannelsCollectInput,
  type ChannelsItem,
  type CollectReadiness,
  SOCIAL_PLATFORMS,
} from '../../../common/collectors';
import { messageOf } from '../../../common/errors';
import { presentFields } from '../../../common/json';
import { RequestTimeout, request, trimTrailingSlashes } from '../../remote';
import { translateMain } from '../../requests';
import { serviceConfig } from '../../service-config';
import { failureText } from '../failureText';
import { assertMediaUrl, datedName, downloadMediaDirect, idName } from '../files';
import { type JobRun, type Listener, PostDownloadService } from '../jobs';
import { pause, randomPauseMs } from '../pause';
import { clampLimit, isLink, isoTimeOf, numberIn, recordOf, splitShareText, textIn } from '../reading';

/**
 * For one request. A silent service is asked twice, so a link can take two such spans.
 */
const PARSE_MS = 30_000;
const MOST_LINKS = 50;
/**
 * The captured id also serves to find duplicates and as a film's id where the service names none.
 * The end is left open, so a query after the id does no harm.
 */
const SHARE_LINK = /^https?:\/\/weixin\.qq\.com\/sph\/([\w-]+)/i;
/** Other words of a share text have no digits or capitals within. */
const SHARE_ID = /^(?=.*[A-Za-z])(?=.*\d|.+[A-Z])[\w-]{6,}$/;
const { home } = SOCIAL_PLATFORMS.channels;

/** Films by their share links, which an outside service resolves. No browser is needed. */
export class ChannelsDownloadService extends PostDownloadService<ChannelsItem> {
  constructor() {
    super('channels', 'channels-download');
  }

  async checkReady(): Promise<CollectReadiness> {
    const { linkParserBaseUrl } = serviceConfig();
    // Readiness rests on the setting alone; the service itself is not asked here.
    if (!linkParserBaseUrl) {
      return {
        ready: false,
        thirdPartyParser: true,
        message: translateMain('socialCollect.ready.noParser'),
      };
    }
    // The host is put into the message, so the user sees which service resolves the links.
    const { host } = new URL(linkParserBaseUrl);
    return {
      ready: true,
      thirdPartyParser: true,
      message: translateMain('socialCollect.ready.parser', { host }),
    };
  }

  async collectItems(
    { linksText, limit }: ChannelsCollectInput,
    window?: Listener,
    signal?: AbortSignal,
  ): Promise<ChannelsCollectResult> {
    await this.assertReady();
    const links = parseChannelsLinks(linksText).slice(0, clampLimit(limit, MOST_LINKS));
    const answer: ChannelsCollectResult = { items: [], failed: [] };
    for (const [index, link] of links.entries()) {
      this.tellCollecting(window, index + 1, links.length, link);
      // Refused before any request, and `continue` also skips the pause, since the service was not
      // troubled.
      if (!SHARE_LINK.test(link)) {
        answer.failed.push({ link, error: failureText('noShareLink') });
        continue;
      }
      try {
        answer.items.push(parseChannelsFeed(await fetchParseApiBody(link, signal), link, index + 1));
      } catch (error) {
        // After a cancel the whole collection fails. Any other error belongs to this link and is
        // noted beside it.
        if (signal?.aborted) throw error;
        answer.failed.push({ link, error: messageOf(error) });
      }
      // Waits 300 to 800 ms between requests, but not after the last link.
      if (index < links.length - 1) await pause(randomPauseMs(300, 800), signal);
    }
    return answer;
  }

  protected runJob(items: readonly ChannelsItem[], run: JobRun): Promise<void> {
    const { place, signal } = run;
    return this.downloadEach(items, run, {
      idOf: ({ exportId }) => exportId,
      labelOf: ({ title }) => title,
      async download(item) {
        const { exportId, title, videoUrl } = item;
        const plannedPath = place.plan(
          `assets/videos/channels/${idName(exportId)}.mp4`,
          datedName(item, '1.mp4'),
        );
        // Checked again although parseChannelsFeed did so, because the items come back from the
        // caller and may not be the same.
        const url = assertMediaUrl('channels', videoUrl);
        const file = await downloadMediaDirect({ url, plannedPath, kind: 'video', referer: home, signal });
        return { id: exportId, title, paths: [place.nameOf(file)] };
      },
    });
  }
}

export const channelsDownloadService = new ChannelsDownloadService();

/** The share links of a text, each once; links to elsewhere stay among them, and are refused one by one. */
export function parseChannelsLinks(text = ''): string[] {
  const links = new Map<string, string>();
  // Bare words count only if they look like an id, with at least six signs and a digit or a later
  // capital: AbCdef passes, Abcdef does not.
  for (const piece of splitShareText(text)) {
    if (!isLink(piece) && !SHARE_ID.test(piece)) continue;
    const link = isLink(piece) ? piece : `https://weixin.qq.com/sph/${piece}`;
    // The id is the key where there is one, so a bare AbC123x and the full link with that id count
    // once, in the form that came first.
    const key = SHARE_LINK.exec(link)?.[1] ?? link;
    if (!links.has(key)) links.set(key, link);
  }
  return [...links.values()];
}

/** Asks once more after a silence. */
async function fetchParseApiBody(link: string, signal?: AbortSignal): Promise<Record<string, unknown>> {
  try {
    // The await lets the catch below see a timeout; a bare return would hand the rejection to the
    // caller, without a second try.
    return await askParser(link, signal);
  } catch (error) {
    // Only silence is worth a second request. An answer that reports an error would be thrown as
    // it is.
    if (!(error instanceof RequestTimeout)) throw error;
  }
  return askParser(link, signal).catch((error) => {
    // A second silence gets a text that the user can read; other errors keep their own.
    throw error instanceof RequestTimeout ? new Error(failureText('parserSilent')) : error;
  });
}

async function askParser(link: string, signal?: AbortSignal): Promise<Record<string, unknown>> {
  // Trailing slashes of the setting are cut, so that the path does not begin with two.
  const address = `${trimTrailingSlashes(serviceConfig().linkParserBaseUrl)}/api/fetch_video_profile`;
  const response = await request(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
    body: JSON.stringify({ url: link }),
    within: PARSE_MS,
    signal,
  });
  if (response.ok) return recordOf(await response.json());
  // The body of a failed answer may not be JSON. That must not hide the failure, so the HTTP
  // status is reported instead.
  const body = await response.json().catch(() => undefined);
  throw new Error(textIn(recordOf(body), 'error') ?? `${failureText('notParsed')} (HTTP ${response.status})`);
}

/** The film that the service describes. Fails with its reason, or with what is missing. */
function parseChannelsFeed(body: Record<string, unknown>, link: string, position: number): ChannelsItem {
  const failure = (name: string) => new Error(failureText(name));
  // A missing code, null and 0 all pass; any other value is a refusal, even if data came with it.
  if (body.errCode !== undefined && body.errCode !== null && body.errCode !== 0) {
    throw new Error(textIn(body, 'errMsg') ?? failure('notParsed').message);
  }
  const { feedInfo, sceneInfo, authorInfo } = recordOf(body.data);
  if (!feedInfo) throw new Error(textIn(body, 'error') ?? failure('noFeed').message);
  const feed = recordOf(feedInfo);
  // In order of preference: the H.264 film, then the H.265 one, then an address on the feed
  // itself. The first that has an address is taken.
  const films = [feed.h264VideoInfo, feed.h265VideoInfo, feed].map(recordOf);
  const address = films.map((film) => textIn(film, 'videoUrl')).find(Boolean);
  if (!address) throw failure('noFilm');
  // Settled before the item is built, because it also stands in for a missing description as the
  // title.
  const exportId = channelsExportId(sceneInfo, link, position);
  const created = numberIn(feed, 'createtime') ?? 0;
  return presentFields({
    exportId,
    title: textIn(feed, 'description') ?? exportId,
    author: textIn(recordOf(authorInfo), 'nickname') ?? 'unknown',
    coverUrl: textIn(feed, 'coverUrl'),
    detailUrl: link,
    videoUrl: assertMediaUrl('channels', address),
    publishedAt: isoTimeOf(created)?.slice(0, 10),
  });
}

function channelsExportId(sceneInfo: unknown, link: string, position: number): string {
  // The service's id comes first, then the id in the share link.
  const known = textIn(recordOf(sceneInfo), 'dynamicExportId') ?? SHARE_LINK.exec(link)?.[1];
  if (known) return known;
  // The last resort joins the position with 12 hex digits of the link's hash, so the same link at
  // the same place gets the same id again.
  return `unknown_${position}_${createHash('sha256').update(link.trim()).digest('hex').slice(0, 12)}`;
}
