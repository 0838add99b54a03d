/*
 * Lets agents download posts from five platforms into a project through one request shape. Blank
 * fields are removed first, then the platform's entry in a table checks the mode, collects the
 * posts or builds them from given ids, and starts a project job. The abort signal of the call
 * travels through collecting and the job. At the end the platform's own result is rewritten so
 * that posts have a plain "id" everywhere. Refusals are thrown as errors, while posts that fail
 * within a job are listed in the result.
 */
import {
  COLLECT_MODES,
  type CollectJobResult,
  SOCIAL_PLATFORMS,
  type SocialPlatform,
  type XhsNote,
} from '../../common/collectors';
import type { ToolContext } from '../../platform/agents';
import type { SocialDownloadRequest, SocialDownloadResult, XhsDownloadRequest } from '../tools';
import { failureText } from './failureText';
import { biliDownloadService } from './platforms/bilibili';
import { channelsDownloadService } from './platforms/channels';
import { douyinDownloadService } from './platforms/douyin';
import { postPage, webRidOf } from './platforms/douyinAddresses';
import { ksDownloadService, photoPage } from './platforms/kuaishou';
import { xhsDownloadService } from './platforms/xhs';
import { notePage } from './platforms/xhsAddresses';

type Signal = AbortSignal | undefined;

/** Finds what an agent asks for, and puts it into the project. The call ends with the job, and the job with the call. */
export async function runSocialDownload(
  request: SocialDownloadRequest,
  context?: Pick<ToolContext, 'abortSignal'>,
): Promise<SocialDownloadResult> {
  // The blanks have to go before the dispatch: defaults such as an empty id list apply only to
  // undefined, and ?? would take "" for an answer.
  return DOWNLOADS[request.platform](onlyFilled(request), context?.abortSignal);
}

/** The same for one platform, under its own names. */
export async function runXhsDownload(
  request: XhsDownloadRequest,
  context?: Pick<ToolContext, 'abortSignal'>,
): Promise<CollectJobResult> {
  const signal = context?.abortSignal;
  await assertReady(xhsDownloadService);
  // What is left in wish describes a search, and is used only when no ids are given. Given ids
  // skip collecting altogether.
  const { noteIds = [], projectId, ...wish } = onlyFilled(request);
  const notes =
    noteIds.length > 0
      ? noteIds.map(plainNote)
      : await xhsDownloadService.collectNotes(wish, undefined, signal);
  return xhsDownloadService.startProjectJob(notes, projectId, signal);
}

/** Models fill in each field that a tool has, with "" where they have nothing to say. */
function onlyFilled<Request extends object>(request: Request): Request {
  // For example, a blank keyword, a limit of 5 and the ids "" and "a" become a limit of 5 and the
  // id "a". A list of blanks stays as an empty list, which the callers treat like a missing one.
  const filled = Object.entries(request).flatMap(([name, value]) => {
    if (Array.isArray(value)) return [[name, value.filter(isFilled)]];
    return isFilled(value) ? [[name, value]] : [];
  });
  return Object.fromEntries(filled);
}

/**
 * Only blank strings count as empty; 0, false and null pass.
 */
const isFilled = (value: unknown) => typeof value !== 'string' || value.trim() !== '';

/**
 * The Record type makes the compiler ask for an entry for each platform that is added.
 */
const DOWNLOADS: Record<
  SocialPlatform,
  (request: SocialDownloadRequest, signal: Signal) => Promise<SocialDownloadResult>
> = {
  async channels({ mode, linksText = '', limit, projectId, ...request }, signal) {
    if (mode !== 'links') throw new Error('channels only supports mode: links');
    // Ids are refused aloud, since ignoring them would download something other than what was
    // asked for. Empty lists are let through.
    if ([request.exportIds, request.noteIds, request.awemeIds].some((ids) => ids?.length)) {
      throw new Error('channels v1 only supports linksText; exportIds/noteIds/awemeIds are not supported');
    }
    if (!linksText.trim()) throw new Error('linksText is required for channels');
    const wish = { mode, linksText, limit } as const;
    const { items, failed } = await channelsDownloadService.collectItems(wish, undefined, signal);
    // With nothing to download, the first link's own reason says more than the general text, which
    // serves when there was no link at all.
    if (items.length === 0) throw new Error(failed[0]?.error ?? failureText('noLinks'));
    const result = withIds(
      'channels',
      await channelsDownloadService.startProjectJob(items, projectId, signal),
    );
    // Links that could not be read never reached the job, so they are added here, ahead of its own
    // failures and with the link as id. Of three links with one unreadable, two may download and
    // success is still false.
    return {
      ...result,
      success: result.success && failed.length === 0,
      failed: [...failed.map(({ link, error }) => ({ id: link, error })), ...result.failed],
    };
  },

  async kuaishou({ mode, linksText = '', photoIds = [], limit, projectId }, signal) {
    if (mode !== 'links') throw new Error('kuaishou only supports mode: links');
    await assertReady(ksDownloadService);
    // Links win over ids. Ids are turned into page addresses joined by blanks, so both take the
    // same way through the link parser.
    const links = linksText.trim() || photoIds.map(photoPage).join(' ');
    if (!links) throw new Error('linksText or photoIds is required for kuaishou');
    const items = await ksDownloadService.collectItems({ mode, linksText: links, limit }, undefined, signal);
    return withIds('kuaishou', await ksDownloadService.startProjectJob(items, projectId, signal));
  },

  async bilibili({ mode, projectId, bvid, ...request }, signal) {
    assertMode('bilibili', mode);
    const { linksText, keyword, profileUrl, userId, favoriteId, collectsId, limit } = request;
    const found = await biliDownloadService.collectItems(
      {
        mode,
        linksText,
        keyword,
        profileInput: profileUrl ?? userId,
        favoriteId: favoriteId ?? collectsId,
        limit,
      },
      undefined,
      signal,
    );
    // Narrows what was collected to one video, compared exactly and with case. If it is not among
    // them, the call fails as if nothing had been found.
    const items = bvid ? found.filter((item) => item.bvid === bvid) : found;
    if (items.length === 0) throw new Error(failureText('noBiliVideos'));
    return withIds('bilibili', await biliDownloadService.startProjectJob(items, projectId, signal));
  },

  async xhs({ mode, ...request }, signal) {
    assertMode('xhs', mode);
    // Readiness, given ids and the removal of blanks are left to runXhsDownload; removing blanks
    // twice changes nothing.
    return withIds('xhs', await runXhsDownload({ ...request, mode }, signal && { abortSignal: signal }));
  },

  async douyin({ mode, awemeIds = [], projectId, ...request }, signal) {
    assertMode('douyin', mode);
    await assertReady(douyinDownloadService);
    // Live has to branch off before the posts: it records one room and collects no items. The
    // keyword serves as the title of the recording.
    if (mode === 'live') {
      const webRid = webRidOf({ mode, ...request });
      if (!webRid) throw new Error('web_rid or liveUrl required for live mode');
      const title = request.keyword;
      return withIds(
        'douyin',
        await douyinDownloadService.startLiveProjectJob(webRid, projectId, title, signal),
      );
    }
    // Given ids need no collecting, so the id stands in for the title and the author stays
    // unknown.
    const items =
      awemeIds.length > 0
        ? awemeIds.map((awemeId) => ({
            awemeId,
            title: awemeId,
            author: 'unknown',
            detailUrl: postPage(awemeId),
          }))
        : await douyinDownloadService.collectItems({ mode, ...request }, undefined, signal);
    return withIds('douyin', await douyinDownloadService.startProjectJob(items, projectId, mode, signal));
  },
};

/**
 * Only the id is known at this point, so the address is built without an access token.
 */
function plainNote(noteId: string): XhsNote {
  return { noteId, title: noteId, author: 'unknown', detailUrl: notePage(noteId), noteType: 'unknown' };
}

async function assertReady(service: {
  checkReady(): Promise<{ ready: boolean; message?: string }>;
}): Promise<void> {
  // The service's own message comes first, since it can say what is lacking.
  const { ready, message } = await service.checkReady();
  if (!ready) throw new Error(message ?? failureText('notReady'));
}

/**
 * Checks the mode and narrows its type: after the call, the compiler takes it for one of the
 * platform's listed modes.
 */
function assertMode<P extends keyof typeof COLLECT_MODES>(
  platform: P,
  mode: string,
): asserts mode is (typeof COLLECT_MODES)[P][number] {
  const modes: readonly string[] = COLLECT_MODES[platform];
  if (!modes.includes(mode)) throw new Error(`Invalid ${platform} mode: ${mode}`);
}

/** Agents know posts of all platforms by the same name. */
function withIds(platform: SocialPlatform, result: CollectJobResult): SocialDownloadResult {
  // The key names the field that holds a platform's post id. The fields left over after title and
  // paths, or after the error, are searched for it; a post without it gets "" and stays in the
  // list.
  const { key } = SOCIAL_PLATFORMS[platform];
  const { success, downloaded, failed, skipped, exportPath } = result;
  return {
    success,
    downloaded: downloaded.map(({ title, paths, ...post }) => ({ id: post[key] ?? '', title, paths })),
    failed: failed.map(({ error, ...post }) => ({ id: post[key] ?? '', error })),
    skipped,
    ...(exportPath && { exportPath }),
  };
}
