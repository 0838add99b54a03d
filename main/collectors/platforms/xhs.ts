/*
 * Collects Xiaohongshu notes from links or from a list page, then downloads each note with its
 * figures and comments. Collecting yields notes only; the job opens each note's page again and
 * runs three scripts there for details, media and comments. What goes wrong in one of these
 * answers is mostly kept as text beside the rest instead of ending the note. The records gathered
 * during the job are written once, after the last download.
 */
import type {
  CollectMediaItem,
  CollectReadiness,
  XhsCollectRequest,
  XhsNote,
} from '../../../common/collectors';
import { messageOf } from '../../../common/errors';
import { type CollectorPage, checkBrowser, type PageScriptResult, withPage } from '../browser';
import { failureText } from '../failureText';
import { downloadPostMedia } from '../files';
import {
  type CollectExportRecord,
  downloadRecorded,
  type JobRun,
  type Listener,
  type PostDetails,
  PostDownloadService,
  startRecord,
  writeRecords,
} from '../jobs';
import { pause, randomPauseMs } from '../pause';
import { assertRead, clampLimit, expandShareText, reasonOf } from '../reading';
import {
  buildXhsNavigateUrl,
  buildXhsScriptParams,
  isXhsPage,
  splitXhsLinks,
  XHS_LIST_SCRIPTS,
} from './xhsAddresses';
import {
  classifyXhsCommentsStatus,
  extractXhsMedia,
  mapXhsComments,
  mapXhsListNotes,
  mapXhsNoteDetail,
  mapXhsSearchNotes,
  mapXhsStats,
  noteTypeOfMedia,
} from './xhsAnswers';

/**
 * Passed as they are to the comment script, together with the id and token of the note.
 */
const COMMENTS = {
  max_comments: 20,
  include_replies: true,
  max_replies_per_comment: 5,
  fetch_all: true,
  max_api_pages: 8,
  max_reply_api_pages: 3,
};

/** Notes of pictures or a film, with their figures and comments. */
export class XhsDownloadService extends PostDownloadService<XhsNote> {
  constructor() {
    super('xhs', 'xhs-download');
  }

  checkReady(): Promise<CollectReadiness> {
    return checkBrowser();
  }

  async collectNotes(
    request: XhsCollectRequest,
    window?: Listener,
    signal?: AbortSignal,
  ): Promise<XhsNote[]> {
    this.tellCollecting(window, 0, 1, '检查连接');
    await this.assertReady();
    const limit = clampLimit(request.limit);
    // Links must branch off here: XHS_LIST_SCRIPTS has no script for this mode, and the cast below
    // hides that from the compiler.
    if (request.mode === 'links') return this.collectLinks(request.linksText, limit, window, signal);

    this.tellCollecting(window, 0, 1, '获取列表');
    // Share texts are resolved first, since both the page address and the script parameters are
    // built from these fields.
    const full = await expandRequest(request, signal);
    const result = await withPage('xhs', signal, async (page) => {
      await page.callMcpNavigate(buildXhsNavigateUrl(full));
      return page.injectScriptFile(XHS_LIST_SCRIPTS[request.mode as never], buildXhsScriptParams(full));
    });
    return request.mode === 'search' ? mapXhsSearchNotes(result, limit) : mapXhsListNotes(result, limit);
  }

  private async collectLinks(
    linksText: string | undefined,
    limit: number,
    window: Listener | undefined,
    signal?: AbortSignal,
  ): Promise<XhsNote[]> {
    // The text is expanded before it is split, and repeats are folded before the cut, so the limit
    // counts different notes.
    const links = splitXhsLinks(await expandShareText(linksText, isXhsPage, signal)).slice(0, limit);
    const notes: XhsNote[] = [];
    for (const [index, { noteId, detailUrl, xsecToken = '' }] of links.entries()) {
      this.tellCollecting(window, index + 1, links.length, noteId || detailUrl);
      const result = await withPage('xhs', signal, async (page) => {
        await page.callMcpNavigate(detailUrl);
        return page.injectScriptFile('xhs_get_note_detail.js', { note_id: noteId, xsec_token: xsecToken });
      });
      // A short link has no id yet, so its address stands in as the fallback id.
      notes.push(mapXhsNoteDetail(result, { noteId: noteId || detailUrl, detailUrl }));
      // The pause falls between pages only: three links make two pauses, and a single link none.
      // The signal goes along so that a stop can reach the wait as well.
      if (index < links.length - 1) await pause(randomPauseMs(), signal);
    }
    return notes;
  }

  protected async runJob(notes: readonly XhsNote[], run: JobRun): Promise<void> {
    const records: CollectExportRecord<XhsNote>[] = [];
    await this.downloadEach(notes, run, {
      idOf: ({ noteId }) => noteId,
      labelOf: ({ title }) => title,
      download: async (note) => {
        const record = startRecord(note);
        // Added before the download starts, so a note that fails later still has its record in the
        // written list.
        records.push(record);
        const { noteId, title, author } = note;
        // Both arguments are functions: the details are read on demand, and record.publishedAt is
        // looked up only when the second one runs. A date in the record by then wins over the one
        // from the list.
        const paths = await downloadRecorded(
          record,
          run,
          () => this.collectDetailBundle(note, run.signal),
          () => ({
            folder: 'xhs',
            id: noteId,
            author,
            title,
            publishedAt: record.publishedAt ?? note.publishedAt,
            fetch: (url, plannedPath, kind) =>
              downloadPostMedia('xhs', { url, plannedPath, kind, signal: run.signal }),
          }),
        );
        // A note that gave no files reports undefined instead of a result with empty paths.
        return paths.length > 0 ? { id: noteId, title, paths } : undefined;
      },
    });
    // Valid only after downloadEach has finished, as the failures are counted from its result. A
    // job cut short is no success even with no failure listed.
    const success = !run.wasCut && run.result.failed.length === 0;
    const files = { folder: 'assets/meta/xhs', list: 'notes' } as const;
    if (records.length > 0) await writeRecords(run.place, files, records, success);
  }

  private collectDetailBundle(note: XhsNote, signal: AbortSignal): Promise<PostDetails> {
    const { noteId: note_id, xsecToken: xsec_token = '' } = note;
    // The three scripts share one page and run one after another, so the navigation has to come
    // first and the page must stay open until the comments are read.
    return withPage('xhs', signal, async (page) => {
      await page.callMcpNavigate(note.detailUrl);
      const detail = await page.injectScriptFile('xhs_get_note_detail.js', { note_id, xsec_token });
      // A failed detail answer does not end the bundle: the figures are mapped from an empty
      // record, and the reason becomes the first entry of mediaErrors.
      const isRead = detail.status === 'success';
      const { media, mediaErrors } = await readMedia(page, note_id);
      const stats = mapXhsStats(isRead ? detail : {});
      // The media can still tell the type where the details did not.
      if (stats.noteType === 'unknown') stats.noteType = noteTypeOfMedia(media) ?? 'unknown';
      return {
        stats,
        media,
        mediaErrors: [...(isRead ? [] : [reasonOf(detail, failureText('detail'))]), ...mediaErrors],
        ...(await readComments(page, { note_id, xsec_token, ...COMMENTS })),
      };
    });
  }
}

export const xhsDownloadService = new XhsDownloadService();

async function readMedia(
  page: CollectorPage,
  note_id: string,
): Promise<{ media: CollectMediaItem[]; mediaErrors: string[] }> {
  // This call stands outside the try on purpose of scope: if the script cannot run at all, the
  // whole bundle is rejected, while an answer that fails the check only gives an empty list and
  // its message.
  const result = await page.injectScriptFile('xhs_download_media.js', { note_id });
  try {
    assertRead(result, failureText('media'));
    return { media: extractXhsMedia(result), mediaErrors: [] };
  } catch (error) {
    return { media: [], mediaErrors: [messageOf(error)] };
  }
}

/** Without its comments a note is still worth having. */
async function readComments(
  page: CollectorPage,
  params: object,
): Promise<Pick<PostDetails, 'commentsStatus' | 'comments' | 'errors'>> {
  // Unlike in readMedia, the script call is inside the try, so even a script that cannot run only
  // marks the comments as failed.
  try {
    const result: PageScriptResult = await page.injectScriptFile('xhs_get_comments.js', params);
    assertRead(result, failureText('comments'));
    return {
      commentsStatus: classifyXhsCommentsStatus(result),
      comments: mapXhsComments(result),
      errors: [],
    };
  } catch (error) {
    return { commentsStatus: 'failed', errors: [messageOf(error)] };
  }
}

/** What the user has pasted may be a share text in any of the fields. */
async function expandRequest(request: XhsCollectRequest, signal?: AbortSignal): Promise<XhsCollectRequest> {
  // A copy, so the caller's request keeps what the user pasted.
  const full = { ...request };
  for (const name of ['userId', 'profileUrl', 'albumId', 'albumUrl'] as const) {
    // Empty fields are left alone, and the others are expanded one after another.
    if (full[name]) full[name] = await expandShareText(full[name], isXhsPage, signal);
  }
  return full;
}
