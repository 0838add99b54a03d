/*
 * Finds videos through pasted links or a list page, asks for the parts of each, and saves every
 * chosen part as an mp4. Addresses and script parameters come from bilibiliAddresses, and the
 * answers of the page scripts go through bilibiliAnswers before they are used. One video can
 * become several items, so limits and names are kept by part and not by video. Stream work runs
 * under nested time limits joined with the user's signal, and the innermost failure decides
 * whether another way is tried.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type BiliCollectInput,
  type BiliPageItem,
  type CollectReadiness,
  SOCIAL_PLATFORMS,
} from '../../../common/collectors';
import { isSame } from '../../../common/json';
import { inScratchFolder } from '../../folders';
import { FfmpegService } from '../../media';
import { translateMain } from '../../requests';
import { checkBrowser, withPage } from '../browser';
import { failureText } from '../failureText';
import {
  assertMediaUrl,
  datedName,
  downloadMediaDirect,
  downloadMediaViaBrowser,
  idName,
  uniqueFilePath,
} from '../files';
import { type JobRun, type Listener, PostDownloadService } from '../jobs';
import { assertNotCancelled, pause, randomPauseMs } from '../pause';
import {
  clampLimit,
  expandShareText,
  type FollowedLinks,
  pastedLink,
  readLinked,
  reasonOf,
} from '../reading';
import {
  BILI_LIST_SCRIPTS,
  type BiliVideoRef,
  buildBiliPageUrl,
  buildListScriptParams,
  extractBiliVideoRefs,
  midOf,
  videoPage,
} from './bilibiliAddresses';
import { type BiliListRow, parseBiliListRows, parseBiliPages, parseBiliPlayurl } from './bilibiliAnswers';

const SCRIPTS = 'bilibili';
/**
 * Tried from left to right; the first that leads to a finished file ends the search.
 */
const QUALITIES = [127, 80, 64];
/**
 * One stream, both ways of fetching it included.
 */
const STREAM_MS = 10 * 60_000;
const MERGE_MS = 5 * 60_000;
/**
 * All attempts for one part together. Two streams may take 10 minutes each by their own limit, so
 * this one can strike while a stream is still within its time.
 */
const PART_MS = 15 * 60_000;
/** A list that comes with fewer rows has ended. */
const ROWS_OF_A_PAGE = 30;
const { home, domain } = SOCIAL_PLATFORMS.bilibili;

/** Videos, part by part, in the best quality that the user may have. */
export class BiliDownloadService extends PostDownloadService<BiliPageItem> {
  private readonly ffmpeg = new FfmpegService();

  constructor() {
    super('bilibili', 'bili-download');
  }

  async checkReady(): Promise<CollectReadiness> {
    const browser = await checkBrowser();
    if (!browser.ready) return browser;
    // Asked only once the browser answers. Any status but 'logged_in', an error of the script
    // included, is told as a missing sign-in.
    const { status } = await withPage(SCRIPTS, undefined, async (page) => {
      await page.callMcpNavigate(home);
      return page.injectScriptFile('bilibili_check_login.js', {});
    });
    if (status === 'logged_in') return browser;
    const message = translateMain('socialCollect.ready.signIn', { site: domain });
    return { ready: false, mcpConnected: true, needsSignIn: true, message };
  }

  async collectItems(
    input: BiliCollectInput,
    window?: Listener,
    signal?: AbortSignal,
  ): Promise<BiliPageItem[]> {
    this.tellCollecting(window, 0, 1, '检查登录');
    await this.assertReady();
    const limit = clampLimit(input.limit);
    const isLinks = input.mode === 'links';
    if (!isLinks) this.tellCollecting(window, 0, 1, '获取列表');
    const videos = isLinks ? await findLinked(input, signal) : await findListed(input, limit, signal);
    const items: BiliPageItem[] = [];
    // Pasted links may name more videos than the limit, so the total shown to the user is cut to
    // it.
    const count = isLinks ? Math.min(videos.length, limit) : videos.length;
    // The limit counts parts. With a limit of 5, a video of 3 parts and one of 4 give 7 items; the
    // loop stops there, and the slice below keeps 5.
    for (const [index, { ref, row, pasted }] of videos.entries()) {
      const label = 'bvid' in ref ? ref.bvid : `av${ref.aid}`;
      this.tellCollecting(window, Math.min(index + 1, count), count, label);
      const parts = await readLinked(pasted ?? label, signal, () => expandVideoRef(ref, signal));
      items.push(...parts.map((part) => withRow(part, row)));
      if (items.length >= limit) break;
      // No wait after the last video. A cancelled pause ends quietly without throwing, so it does
      // not end the loop by itself.
      if (index < videos.length - 1) await pause(randomPauseMs(), signal);
    }
    return items.slice(0, limit);
  }

  protected runJob(items: readonly BiliPageItem[], run: JobRun): Promise<void> {
    // The parts of a video share its title, so the page number tells them apart in messages.
    const labelOf = ({ title, page }: BiliPageItem) => `${title} P${page}`;
    return inScratchFolder('tessaloom-bili-', (scratch) =>
      this.downloadEach(items, run, {
        idOf: ({ key }) => key,
        labelOf,
        download: async (item, _run, current) => {
          const tell = (step: string) => {
            const label = `${labelOf(item)} — ${step}`;
            run.tell({ phase: 'downloading', current, total: items.length, label });
          };
          const name = biliFileName(item);
          const output = run.place.plan(`assets/videos/bili/${name}`, name);
          // The part's limit gives its own signal to everything below, so the work inside sees one
          // signal for both the user's cancel and the time limit.
          const file = await within(PART_MS, failureText('late'), run.signal, (signal) =>
            this.downloadPageItem(item, { output, scratch, signal, tell }),
          );
          // The key, which ends in _p2 for a second part, serves as the id, because parts of one
          // video have the same bvid.
          const { key: id, bvid } = item;
          return { id, bvid, title: labelOf(item), paths: [run.place.nameOf(file)] };
        },
      }),
    );
  }

  /** Tries lower qualities where a higher one cannot be had. */
  private async downloadPageItem(item: BiliPageItem, work: PartWork): Promise<string> {
    // Asks for the addresses of one quality at a time. Separate streams are fetched one after the
    // other into the scratch folder and merged into the output; a single file goes straight to the
    // output.
    const { output, scratch, signal, tell } = work;
    const { bvid, cid, key } = item;
    const download = (url: string, plannedPath: string) =>
      downloadStream(url, plannedPath, videoPage(bvid), signal);
    // Holds the latest error, which is thrown when no quality has worked.
    let failure: unknown;
    for (const qn of QUALITIES) {
      let playurl: ReturnType<typeof parseBiliPlayurl>;
      try {
        tell('获取播放地址');
        playurl = parseBiliPlayurl(
          await withPage(SCRIPTS, signal, (page) =>
            page.injectScriptFile('bilibili_playurl.js', { bvid, cid, qn }),
          ),
        );
        if (playurl.format === 'dash') {
          tell('下载视频流');
          const video = await download(playurl.videoUrl, join(scratch, `${idName(key)}.video`));
          tell('下载音轨');
          const audio = await download(playurl.audioUrl, join(scratch, `${idName(key)}.audio`));
          tell('合并音视频');
          // The await keeps a failed merge inside this try. Without it the rejection would pass
          // the catch, and no lower quality would be asked for.
          return await this.merge(audio, video, output, signal);
        }
      } catch (error) {
        // An aborted signal must end the loop here, or the remaining qualities would be asked for
        // in vain. If the part's time limit was the cause, `within` replaces this error with its
        // own text.
        assertNotCancelled(signal);
        failure = error;
        continue;
      }
      // Reached only for a single file. This download stands outside the try, so its failure goes
      // to the caller and does not lead to another quality.
      tell('下载视频');
      return download(playurl.videoUrl, output);
    }
    throw failure;
  }

  private async merge(audio: string, video: string, output: string, signal: AbortSignal): Promise<string> {
    try {
      return await within(MERGE_MS, failureText('mergeLate'), signal, (limited) =>
        this.ffmpeg.mergeAudioVideo(audio, video, uniqueFilePath(output), { signal: limited }),
      );
    } finally {
      // Runs after success and failure alike, since the next quality uses the same two scratch
      // paths. A file that cannot be removed does not hide the outcome of the merge.
      await Promise.all([audio, video].map((file) => rm(file, { force: true }).catch(() => undefined)));
    }
  }
}

export const biliDownloadService = new BiliDownloadService();

interface PartWork {
  output: string;
  /** For what is still in pieces. */
  scratch: string;
  signal: AbortSignal;
  tell(step: string): void;
}

interface FoundVideo {
  ref: BiliVideoRef;
  /** The short link that led to it. */
  pasted?: string;
  /** What the list says of it goes before what its page says. */
  row?: Partial<BiliListRow>;
}

async function findLinked({ linksText }: BiliCollectInput, signal?: AbortSignal): Promise<FoundVideo[]> {
  const isVideo = (address: string) => extractBiliVideoRefs(address).length > 0;
  // Handed to expandShareText first and read afterwards, to find which pasted link led to a video.
  const followed: FollowedLinks = new Map();
  const text = await expandShareText(linksText, isVideo, signal, followed);
  return extractBiliVideoRefs(text).map((ref) => {
    // Each call builds new ref objects, so they are compared with isSame; === would not match
    // them.
    const leadsTo = (address: string) => extractBiliVideoRefs(address).some((other) => isSame(other, ref));
    return { ref, pasted: pastedLink(followed, leadsTo) };
  });
}

async function findListed(
  input: BiliCollectInput,
  wanted: number,
  signal?: AbortSignal,
): Promise<FoundVideo[]> {
  const isUser = (address: string) => midOf({ mode: 'user-posted', profileInput: address }) !== '';
  const profileInput = await expandShareText(input.profileInput, isUser, signal);
  const rows = await collectListRows({ ...input, profileInput }, wanted, signal);
  // Keyed by bvid, so a video listed twice keeps its first place and first row. The result can
  // therefore be shorter than the number wanted.
  const videos = new Map<string, FoundVideo>();
  for (const { bvid, ...row } of rows) {
    if (!videos.has(bvid)) videos.set(bvid, { ref: { bvid }, row });
  }
  return [...videos.values()];
}

/** The list stays open until its last page was read. */
function collectListRows(
  input: BiliCollectInput,
  wanted: number,
  signal?: AbortSignal,
): Promise<BiliListRow[]> {
  return withPage(SCRIPTS, signal, async (browser) => {
    await browser.callMcpNavigate(buildBiliPageUrl(input));
    const script = BILI_LIST_SCRIPTS[input.mode];
    if (!script) throw new Error(`Unsupported collect mode: ${input.mode}`);
    const rows: BiliListRow[] = [];
    // Each turn asks only for what is still missing: with 70 wanted and 30 read, the next request
    // is for 40.
    for (let page = 1; rows.length < wanted; page++) {
      const missing = wanted - rows.length;
      const result = await browser.injectScriptFile(script, buildListScriptParams(input, page, missing));
      if (result.status === 'error') throw new Error(reasonOf(result, failureText('list')));
      const found = parseBiliListRows(result, missing);
      rows.push(...found);
      // Fewer rows than could be expected mean the end: 12 rows with 40 missing stop the loop, 30
      // go on. History is asked for once, as its parameters carry no page number.
      if (found.length < Math.min(missing, ROWS_OF_A_PAGE) || input.mode === 'history') break;
      await pause(randomPauseMs(), signal);
    }
    return rows;
  });
}

async function expandVideoRef(ref: BiliVideoRef, signal?: AbortSignal): Promise<BiliPageItem[]> {
  // The script gets both names each time; the ref overwrites the one that it knows.
  const params = { bvid: '', aid: 0, ...ref };
  return parseBiliPages(
    await withPage(SCRIPTS, signal, (page) => page.injectScriptFile('bilibili_pages.js', params)),
  );
}

/** What the list leaves out stays as the video's page has it. */
function withRow(part: BiliPageItem, row: Partial<BiliListRow> = {}): BiliPageItem {
  // Empty values and 'unknown' are dropped first, since they would otherwise overwrite a real
  // author or title from the video's page.
  const said = Object.entries(row).filter(([, value]) => value && value !== 'unknown');
  return { ...part, ...Object.fromEntries(said) };
}

function biliFileName(item: BiliPageItem): string {
  // Without a known date the time of the download stands in, so the name still has one.
  const publishedAt = item.publishedAt || new Date().toISOString();
  const author = item.author.trim() || 'untitled';
  return datedName({ ...item, author, publishedAt }, `P${item.page}.mp4`, 50);
}

/** Picture or sound, or both in one. */
async function downloadStream(
  address: string,
  plannedPath: string,
  referer: string,
  signal: AbortSignal,
): Promise<string> {
  // Checked before the first request, so neither way of fetching sees an address that was refused.
  const url = assertMediaUrl('bilibili', address);
  return within(STREAM_MS, failureText('late'), signal, async (limited) => {
    const download = { url, plannedPath, kind: 'video', referer, signal: limited } as const;
    try {
      return await downloadMediaDirect(download);
    } catch (error) {
      // A cancel must not start the second way. Both ways share one time limit.
      assertNotCancelled(signal);
      return downloadMediaViaBrowser(download).catch(() => {
        // When both ways fail, the error of the direct one is reported, not that of the browser.
        throw error;
      });
    }
  });
}

/** Work that takes too long is ended, not left alone: it must not write where the next attempt does. */
async function within<T>(
  milliseconds: number,
  text: string,
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(new Error(text)), milliseconds);
  try {
    // The work is awaited, not raced against the timer. It has to heed the signal, and this
    // function settles only after the work has.
    return await work(AbortSignal.any([signal, late.signal]));
  } catch (error) {
    assertNotCancelled(signal);
    // The user's cancel was ruled out above. After the timer has struck, whatever the work threw
    // gives way to the text of the limit.
    throw late.signal.aborted ? late.signal.reason : error;
  } finally {
    // A timer left running would hold the process for up to the full limit.
    clearTimeout(timer);
  }
}
