/*
 * Collects posts from links, lists, collections and live rooms, and saves their media, figures and
 * comments, or records a room while it is live. Pasted texts are expanded first; then a page is
 * opened and a script injected into it, and its answer is parsed in douyinAnswers. A download job
 * visits each post again for its details and gathers one record per post, written out together at
 * the end. Comment exports and live recordings take separate paths, and these note their failures
 * in the job's result instead of throwing.
 */
import { join } from 'node:path';
import type {
  CollectJobResult,
  CollectReadiness,
  DouyinCollectInput,
  DouyinItem,
} from '../../../common/collectors';
import { writeFileAtomic } from '../../../platform/files';
import { FfmpegService, recordingsClosed, recordLiveStream } from '../../media';
import { explainFailure, translateMain } from '../../requests';
import { type CollectorPage, checkBrowser, type PageScriptResult, withPage } from '../browser';
import { failureText } from '../failureText';
import { datedName, downloadPostMedia, idName, isMediaHost, uniqueFilePath } from '../files';
import {
  type CollectExportRecord,
  DownloadService,
  downloadRecorded,
  type JobRun,
  type Listener,
  type PostDetails,
  startRecord,
  writeRecords,
} from '../jobs';
import {
  assertFound,
  assertRead,
  clampLimit,
  expandShareText,
  type FollowedLinks,
  isoTimeOf,
  pastedLink,
  readLinked,
  reasonOf,
  recordOf,
  textIn,
} from '../reading';
import {
  buildDouyinListParams,
  buildDouyinPageUrl,
  DOUYIN_LIST_SCRIPTS,
  extractAwemeIds,
  isDouyinPage,
  mixIdOf,
  postPage,
  webRidOf,
} from './douyinAddresses';
import {
  classifyDouyinComments,
  mapAwemeDetail,
  normalizeDouyinComments,
  parseDouyinItems,
  parseDouyinMediaList,
  pickLiveStreamUrl,
  readDouyinStats,
} from './douyinAnswers';

const SCRIPTS = 'douyin-www';
/**
 * Both the request and the later judgement of the answer use this number, so they have to agree on
 * it.
 */
const MOST_COMMENTS = 20;
/** The replies to each are asked for one after another. */
const ALL_COMMENTS_MS = 5 * 60_000;
/**
 * For comments saved along with a post. The export of comments alone sends its own parameters,
 * without these limits.
 */
const COMMENTS = { include_replies: true, limit: MOST_COMMENTS, count: MOST_COMMENTS, count_reply: 3 };
const DETAIL_SCRIPT = 'douyin_www_get_aweme_detail.js';
const META_FOLDER = 'assets/meta/douyin';

/** Short films and pictures with their figures and comments, comments alone, and live rooms. */
export class DouyinDownloadService extends DownloadService {
  constructor() {
    super('douyin', 'douyin-download');
  }

  checkReady(): Promise<CollectReadiness> {
    return checkBrowser();
  }

  async collectItems(
    request: DouyinCollectInput,
    window?: Listener,
    signal?: AbortSignal,
  ): Promise<DouyinItem[]> {
    this.tellCollecting(window, 0, 1, '检查连接');
    await this.assertReady();
    const followed: FollowedLinks = new Map();
    // Done before anything reads an id, since the fields may still hold short links or whole share
    // texts.
    const input = await expandInput(request, signal, followed);
    const limit = clampLimit(input.limit);
    // One visit: the page is opened first, because the script runs within it. The limit is applied
    // while parsing.
    const read = (url: string, script: string, params: object) =>
      withPage(SCRIPTS, signal, async (page) => {
        await page.callMcpNavigate(url);
        return parseDouyinItems(await page.injectScriptFile(script, params), limit);
      });
    switch (input.mode) {
      case 'links': {
        const items: DouyinItem[] = [];
        // Cut before the loop, so posts beyond the limit are not opened at all.
        const ids = extractAwemeIds(input.linksText).slice(0, limit);
        for (const [index, aweme_id] of ids.entries()) {
          this.tellCollecting(window, index + 1, ids.length, aweme_id);
          const page = postPage(aweme_id);
          const pasted = pastedLink(followed, (address) => extractAwemeIds(address).includes(aweme_id));
          const found = await readLinked(pasted ?? page, signal, () =>
            read(page, DETAIL_SCRIPT, { aweme_id }),
          );
          // One id stands for one post, so further items in the answer are ignored; an empty
          // answer adds nothing.
          items.push(...found.slice(0, 1));
        }
        return items;
      }
      case 'mix': {
        this.tellCollecting(window, 0, 1, '解析合集');
        // May need a page visit of its own, when only a post of the collection is known.
        const mixId = await resolveMixId(input, signal);
        const params = { mix_id: mixId, limit };
        return read(buildDouyinPageUrl({ mode: 'mix', mixId }), 'douyin_www_mix_aweme.js', params);
      }
      case 'comments': {
        // An awemeId given outright comes first, then awemeUrl; linksText is read only where
        // awemeUrl is missing.
        const { awemeId = extractAwemeIds(input.awemeUrl ?? input.linksText)[0] } = input;
        if (!awemeId) throw new Error('aweme_id required for comments');
        // No page is opened for this. The item only carries the id to the job, which reads the
        // comments when it is started with the mode 'comments'.
        return [
          {
            awemeId,
            title: translateMain('socialCollect.commentsOf', { id: awemeId }),
            author: 'export',
            detailUrl: postPage(awemeId),
          },
        ];
      }
      case 'live': {
        const web_rid = webRidOf(input);
        if (!web_rid) throw new Error('web_rid required for live');
        return read(buildDouyinPageUrl(input), 'douyin_www_live_enter.js', { web_rid });
      }
      default: {
        const script = DOUYIN_LIST_SCRIPTS[input.mode];
        // A mode without a script in the table ends here, before a page is opened.
        if (!script) throw new Error(`Unsupported collect mode: ${input.mode}`);
        this.tellCollecting(window, 0, 1, '获取列表');
        return read(buildDouyinPageUrl(input), script, buildDouyinListParams(input));
      }
    }
  }

  startUserDirectoryJob(
    items: readonly DouyinItem[],
    directory: string,
    window?: Listener,
    mode?: string,
    includeComments = true,
  ): Promise<string> {
    // Mode and choice of comments are bound here, as the job runner passes nothing but the run. A
    // project job has no such choice and takes comments along.
    const work = (run: JobRun) => this.runJob(items, run, mode, includeComments);
    return this.startInUserDirectory(directory, window, work, items.length);
  }

  startProjectJob(
    items: readonly DouyinItem[],
    projectId: string,
    mode?: string,
    signal?: AbortSignal,
  ): Promise<CollectJobResult> {
    const work = (run: JobRun) => this.runJob(items, run, mode, true);
    return this.startInProject(projectId, signal, work, items.length);
  }

  startLiveRecord(webRid: string, directory: string, window?: Listener, title?: string): Promise<string> {
    return this.startInUserDirectory(directory, window, (run) => runLiveJob(webRid, title, run), 1);
  }

  startLiveProjectJob(
    webRid: string,
    projectId: string,
    title?: string,
    signal?: AbortSignal,
  ): Promise<CollectJobResult> {
    return this.startInProject(projectId, signal, (run) => runLiveJob(webRid, title, run), 1);
  }

  protected override countAtEnd({ downloaded, failed }: CollectJobResult): number {
    // Failed posts have been dealt with too: 7 saved and 3 failed count as 10.
    return downloaded.length + failed.length;
  }

  private async runJob(
    items: readonly DouyinItem[],
    run: JobRun,
    mode: string | undefined,
    includeComments: boolean,
  ): Promise<void> {
    const [first, ...others] = items;
    // Comments alone are exported for exactly one post; everything else goes on to the full
    // download.
    if (mode === 'comments' && first && others.length === 0) return exportComments(first, run);

    const records: CollectExportRecord<DouyinItem>[] = [];
    await this.downloadEach(items, run, {
      idOf: ({ awemeId }) => awemeId,
      labelOf: ({ title }) => title,
      download: async (item) => {
        const record = startRecord(item);
        // Added before the download starts, so a post that fails later still has its record in the
        // written file.
        records.push(record);
        const { awemeId, title, author } = item;
        // The last argument is a function because it reads record.publishedAt, which the details
        // may have filled in by the time it is called.
        const paths = await downloadRecorded(
          record,
          run,
          () => collectDetailBundle(item, includeComments, run.signal),
          () => ({
            folder: 'douyin',
            id: awemeId,
            author,
            title,
            publishedAt: record.publishedAt,
            fetch: (url, plannedPath, kind) =>
              downloadPostMedia('douyin', { url, plannedPath, kind, signal: run.signal }),
          }),
        );
        // Without a single saved file there is no download to report, so nothing is returned
        // instead of an entry with empty paths.
        return paths.length > 0 ? { id: awemeId, title, paths } : undefined;
      },
    });
    // Nothing was begun, as with an empty list, so no record file is written.
    if (records.length === 0) return;
    // One failed post or a cut run is enough to mark the records as incomplete. They are written
    // all the same.
    const success = !run.wasCut && run.result.failed.length === 0;
    const files = { folder: META_FOLDER, list: 'awemes' } as const;
    run.result.exportPath = await writeRecords(run.place, files, records, success);
  }
}

export const douyinDownloadService = new DouyinDownloadService();

/** What the user has pasted may be a share text in any of the fields. */
async function expandInput(
  input: DouyinCollectInput,
  signal: AbortSignal | undefined,
  followed: FollowedLinks,
): Promise<DouyinCollectInput> {
  // A copy, so that the caller's request stays as it was.
  const full = { ...input };
  const fields = ['linksText', 'secUserId', 'profileUrl', 'mixId', 'mixUrl', 'awemeUrl', 'webRid', 'liveUrl'];
  // The cast lets TypeScript treat all these names as one text field. They are expanded in turn
  // and share `followed`, so a short link is remembered whichever field it came from.
  for (const name of fields as 'linksText'[]) {
    if (full[name]) full[name] = await expandShareText(full[name], isDouyinPage, signal, followed);
  }
  return full;
}

/** A collection is also known by any post of it. */
async function resolveMixId(input: DouyinCollectInput, signal?: AbortSignal): Promise<string> {
  const known = mixIdOf(input);
  if (known) return known;
  // The fields are joined by spaces, which keeps ids from running together, and the first post id
  // found is used. Missing fields add only an empty text.
  const { awemeId = extractAwemeIds([input.awemeUrl, input.mixUrl, input.mixId].join(' '))[0] } = input;
  if (!awemeId) throw new Error('MIX_INPUT_REQUIRED');
  const detail = await readDetail(awemeId, signal);
  // Each level goes through recordOf, so that a post outside any collection ends in the error
  // below and not in a failed property access.
  const mixId = textIn(recordOf(recordOf(detail.aweme_detail).mix_info), 'mix_id');
  if (!mixId) throw new Error('MIX_ID_NOT_FOUND');
  return mixId;
}

function readDetail(awemeId: string, signal?: AbortSignal): Promise<PageScriptResult> {
  return withPage(SCRIPTS, signal, async (page) => {
    await page.callMcpNavigate(postPage(awemeId));
    return page.injectScriptFile(DETAIL_SCRIPT, { aweme_id: awemeId, include_raw: true });
  });
}

function collectDetailBundle(
  { awemeId, contentType }: DouyinItem,
  includeComments: boolean,
  signal: AbortSignal,
): Promise<PostDetails> {
  // Details and comments are read during one visit, so the post is opened only once.
  return withPage(SCRIPTS, signal, async (page) => {
    await page.callMcpNavigate(postPage(awemeId));
    const detail = await page.injectScriptFile(DETAIL_SCRIPT, { aweme_id: awemeId, include_raw: true });
    const raw = detail.aweme_detail;
    const hasRaw = typeof raw === 'object' && raw !== null;
    // The raw answer is mapped where there is one. Otherwise the media list that the script itself
    // drew up has to do, and the date stays unknown.
    const { publishedAt, media } = hasRaw
      ? mapAwemeDetail(recordOf(raw))
      : { publishedAt: undefined, media: parseDouyinMediaList(detail) };
    // Kept as a note and not thrown, since there may be usable media in spite of it.
    const mediaErrors = detail.status === 'error' ? [reasonOf(detail, failureText('detail'))] : [];
    if (!hasRaw && media.length === 0) mediaErrors.push(failureText('detailOrMedia'));
    // The kind is worked out from the media only if the item has none yet and something was found;
    // a kind from the list is not overwritten.
    return {
      stats: {
        ...readDouyinStats(detail),
        publishedAt,
        ...(!contentType && media.length > 0 && { contentType: typeOfMedia(media) }),
      },
      media,
      mediaErrors,
      ...(includeComments
        ? await readComments(page, awemeId)
        : { commentsStatus: 'not_requested' as const, errors: [] }),
    };
  });
}

function typeOfMedia(media: readonly { type: string }[]): DouyinItem['contentType'] {
  // Three pictures are 'image', one film alone is 'video', and a film with two pictures or a
  // second film is 'slides'.
  if (!media.some(({ type }) => type === 'video')) return 'image';
  return media.length > 1 ? 'slides' : 'video';
}

/** Without its comments a post is still worth having. */
async function readComments(
  page: CollectorPage,
  aweme_id: string,
): Promise<Pick<PostDetails, 'commentsStatus' | 'comments' | 'errors'>> {
  try {
    const result = await page.injectScriptFile('douyin_www_comments.js', { aweme_id, ...COMMENTS });
    assertRead(result, failureText('comments'));
    return {
      commentsStatus: classifyDouyinComments(result, MOST_COMMENTS),
      comments: normalizeDouyinComments(result),
      errors: [],
    };
  } catch (error) {
    // The failure becomes a status with its reason, so the media read before stay in the bundle.
    return { commentsStatus: 'failed', errors: [explainFailure(error)] };
  }
}

/** All comments of one post, as the page has them. */
async function exportComments({ awemeId, title }: DouyinItem, run: JobRun): Promise<void> {
  const { place, result, signal } = run;
  try {
    const answer = await withPage(SCRIPTS, signal, async (page) => {
      await page.callMcpNavigate(postPage(awemeId));
      const params = { aweme_id: awemeId, include_replies: true };
      // The larger time limit goes with this call only; the comments of an ordinary download are
      // read without it.
      return page.injectScriptFile('douyin_www_comments.js', params, ALL_COMMENTS_MS);
    });
    assertRead(answer, failureText('comments'));
    const name = `${idName(awemeId)}_comments.json`;
    const file = place.plan(join(META_FOLDER, name), name);
    // An answer without comments still gives a file, with an empty list in it.
    await writeFileAtomic(file, JSON.stringify(answer.comments ?? [], null, 2));
    result.exportPath = place.nameOf(file);
    result.downloaded.push({ awemeId, title, paths: [result.exportPath] });
  } catch (error) {
    result.failed.push({ awemeId, error: explainFailure(error) });
    // Tells a cancelled export from a failed one; the error is listed in both cases.
    run.wasCut = signal.aborted;
  }
}

/** Records a live room until it closes, or until the user has had enough; what there is by then stays. */
async function runLiveJob(webRid: string, wishedTitle: string | undefined, run: JobRun): Promise<void> {
  const { signal, place, result } = run;
  try {
    // The page is closed to this job once the room's data are read; the recording works from the
    // stream address alone.
    const answer = await withPage(SCRIPTS, signal, async (page) => {
      await page.callMcpNavigate(buildDouyinPageUrl({ mode: 'live', webRid }));
      return page.injectScriptFile('douyin_www_live_enter.js', { web_rid: webRid });
    });
    assertFound(answer, 'Live enter failed');
    const live = recordOf(answer.live);
    const flvUrl = assertStreamUrl(pickLiveStreamUrl(live.flvPullUrl));
    // An empty wished title counts as none. Then the room's own title is used, or its id.
    const title = wishedTitle || (textIn(live, 'title') ?? webRid);
    const author = textIn(live, 'nickname') ?? 'unknown';
    const publishedAt = isoTimeOf(Date.now());
    const outputPath = uniqueFilePath(
      place.plan(
        `assets/videos/douyin/live/${idName(webRid)}.mp4`,
        datedName({ publishedAt, author, title }, '1.mp4'),
      ),
    );
    let beats = 0;
    run.tell({ phase: 'recording', current: 0, total: 1, label: title });
    const onHeartbeat = () => {
      beats += 1;
      // The length of a live stream is not known beforehand, so the total grows with the beats:
      // after the third it says 3 of 3.
      run.tell({ phase: 'recording', current: beats, total: beats, label: title });
    };
    await recordLiveStream({ flvUrl, outputPath, signal, onHeartbeat }).catch(async (error) => {
      // The recorder must have let go of the file before its length is measured, or a good
      // recording might look broken.
      await recordingsClosed();
      // An unplayable file goes to the outer catch as a failure, even when the user stopped it.
      if (!(await isPlayable(outputPath))) throw error;
      // Stopping is how a recording ends. Of any other end the user hears beside the film.
      if (!signal.aborted) result.failed.push({ awemeId: webRid, error: explainFailure(error) });
    });
    // Also reached after a stop or a broken stream, provided that the film can be played.
    result.downloaded.push({ awemeId: webRid, title, paths: [place.nameOf(outputPath)] });
  } catch (error) {
    result.failed.push({ awemeId: webRid, error: explainFailure(error) });
    run.wasCut = signal.aborted;
  }
}

async function isPlayable(film: string): Promise<boolean> {
  // A file whose length cannot be read counts as 0 seconds, and so as not playable.
  return (await new FfmpegService().getDuration(film).catch(() => 0)) > 0;
}

/** The address comes from a page, and what it leads to would land in the user's folder. */
function assertStreamUrl(address: string): string {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // Protocol and host must both pass, and the parsed form is returned, so what was checked is what
  // gets opened.
  if (url && /^https?:$/.test(url.protocol) && isMediaHost('douyin', url.hostname)) return url.href;
  // Names the host, or the whole text where it could not be parsed.
  throw new Error(`Unsupported media host: ${url?.hostname ?? address}`);
}
