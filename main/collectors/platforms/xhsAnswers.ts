/*
 * Turns the loosely shaped answers of page scripts into typed notes, figures, media and comments,
 * without state or requests of its own. Lists and single pages go separate ways, but both end in
 * the same rules for type and cover. Fields are read under several spellings, and the first that
 * holds text wins. A script that failed throws for lists, while a single note falls back to its
 * link and comments report a status. Missing figures stay undefined, so that a real zero can be
 * told from one that could not be read.
 */
import type { CollectMediaItem, XhsNote } from '../../../common/collectors';
import { presentFields } from '../../../common/json';
import type { PageScriptResult } from '../browser';
import { withHttps } from '../files';
import { assertFound, isoTimeOf, numberIn, recordOf, recordsIn, statusOf, textIn } from '../reading';
import { notePage, xsecTokenOf } from './xhsAddresses';

// What the page scripts answer, as notes.

type NoteType = XhsNote['noteType'];

/**
 * Only the status "error" throws here; with another status, an answer without a list of notes
 * simply gives an empty array.
 */
export function mapXhsListNotes(result: PageScriptResult, limit: number): XhsNote[] {
  assertFound(result, 'Collect failed');
  return mapNotes(result, limit, { ids: ['noteId', 'note_id', 'id'], authors: ['author', 'nickname'] });
}

/**
 * Differs from the list in the order of names: where a record has both, the nickname wins over the
 * author here, and the author wins there.
 */
export function mapXhsSearchNotes(result: PageScriptResult, limit: number): XhsNote[] {
  assertFound(result, 'Search collect failed');
  return mapNotes(result, limit, { ids: ['note_id', 'noteId', 'id'], authors: ['nickname', 'author'] });
}

function mapNotes(
  { notes }: PageScriptResult,
  limit: number,
  names: { ids: string[]; authors: string[] },
): XhsNote[] {
  // The limit is applied last, so records without an id do not use it up: with a limit of 2 and
  // the first of four records lacking an id, the second and third are returned.
  return recordsIn(notes)
    .flatMap((note): XhsNote | [] => {
      const noteId = textIn(note, ...names.ids);
      if (!noteId) return [];
      const xsecToken = textIn(note, 'xsecToken', 'xsec_token');
      return presentFields({
        noteId,
        xsecToken,
        title: textIn(note, 'title', 'displayTitle') ?? 'untitled',
        author: textIn(note, ...names.authors) ?? 'unknown',
        coverUrl: coverOf([textIn(note, 'coverUrl', 'cover_url')]),
        detailUrl: textIn(note, 'detailUrl', 'detail_url') ?? notePage(noteId, xsecToken),
        noteType: normalType(textIn(note, 'noteType', 'note_type')),
      });
    })
    .slice(0, limit);
}

/** A note whose page could not be read keeps what its link says. */
export function mapXhsNoteDetail(
  result: PageScriptResult,
  given: { noteId: string; detailUrl: string },
): XhsNote {
  // Any other status is read as a page, even if fields are missing from it.
  if (result.status === 'error' || result.status === 'navigating') {
    return { ...given, title: given.noteId, author: 'unknown', noteType: 'unknown' };
  }
  const noteId = textIn(result, 'note_id', 'noteId') ?? given.noteId;
  const { author, video, cover_url, image_list } = result;
  const { poster, cover } = recordOf(video);
  // The author may be a record or plain text. For "Ann", recordOf gives an empty record, so the
  // second look at the field itself finds the name.
  return presentFields({
    noteId,
    xsecToken: textIn(result, 'xsec_token') ?? xsecTokenOf(given.detailUrl),
    title: textIn(result, 'title') ?? noteId,
    author: textIn(recordOf(author), 'nickname') ?? textIn({ author }, 'author') ?? 'unknown',
    coverUrl: coverOf([cover_url, ...recordsIn(image_list).map(({ url }) => url), poster, cover]),
    detailUrl: textIn(result, 'url') ?? given.detailUrl,
    noteType: typeOfDetail(result),
    publishedAt: isoTimeOf(result.create_time),
  });
}

/**
 * Only the four counts decide the status: three readable ones give "partial", and a count of 0 is
 * readable. Time and type have no say in it.
 */
export function mapXhsStats(detail: PageScriptResult) {
  const counts = {
    likeCount: numberIn(detail, 'liked_count'),
    commentCount: numberIn(detail, 'comment_count'),
    collectCount: numberIn(detail, 'collected_count'),
    shareCount: numberIn(detail, 'share_count'),
  };
  return {
    ...counts,
    statsStatus: statusOf(Object.values(counts)),
    publishedAt: isoTimeOf(detail.create_time),
    noteType: typeOfDetail(detail),
  };
}

/**
 * Items for which no address results are dropped. Both address fields get the same completed
 * address, and a type other than exactly "video" counts as an image.
 */
export function extractXhsMedia({ media }: PageScriptResult): CollectMediaItem[] {
  return recordsIn(media).flatMap((item) => {
    const url = withHttps('xhs', textIn(item, 'rawUrl', 'url') ?? '');
    return url ? { type: item.type === 'video' ? 'video' : 'image', url, rawUrl: url } : [];
  });
}

/**
 * One video among many pictures makes the whole post a video. Without media the answer is
 * undefined rather than "unknown", so a caller can fall back with ??.
 */
export function noteTypeOfMedia(media: readonly CollectMediaItem[]): NoteType | undefined {
  if (media.length === 0) return undefined;
  return media.some(({ type }) => type === 'video') ? 'video' : 'image';
}

export function classifyXhsCommentsStatus(result: PageScriptResult): 'success' | 'partial' | 'failed' {
  if (result.status !== 'success') return 'failed';
  const { partial, truncated, returned, reported_total, comments } = result;
  // Compared only when both are numbers: 20 returned of 35 reported is short, but a missing total
  // proves nothing.
  const isShort =
    typeof returned === 'number' && typeof reported_total === 'number' && returned < reported_total;
  // A comment that reports 5 replies and carries 3 makes the whole result partial, even if the
  // top-level count is complete.
  const lacksReplies = recordsIn(comments).some(
    ({ sub_comment_count, sub_comments }) =>
      typeof sub_comment_count === 'number' && sub_comment_count > recordsIn(sub_comments).length,
  );
  return partial === true || truncated === true || isShort || lacksReplies ? 'partial' : 'success';
}

export function mapXhsComments(result: PageScriptResult): object {
  const items = recordsIn(result.comments).map((comment) => ({
    ...mapComment(comment),
    replies: recordsIn(comment.sub_comments).map(mapComment),
  }));
  // Where the script gives no count, top-level comments are counted without their replies.
  return presentFields({
    total: numberIn(result, 'reported_total'),
    returned: numberIn(result, 'returned') ?? items.length,
    items,
  });
}

/**
 * Serves comments and replies alike. The time stays the number that the page gave, unlike the ISO
 * time of a note.
 */
function mapComment(comment: Record<string, unknown>): object {
  return presentFields({
    id: textIn(comment, 'id') ?? '',
    userId: textIn(comment, 'user_id'),
    nickname: textIn(comment, 'nickname'),
    content: textIn(comment, 'content') ?? '',
    likeCount: numberIn(comment, 'like_count'),
    createTime: numberIn(comment, 'create_time'),
    ipLocation: textIn(comment, 'ip_location'),
  });
}

/**
 * The order matters: a video record wins even when pictures are listed too, and the page's own
 * word for the type is asked last.
 */
function typeOfDetail(detail: PageScriptResult): NoteType {
  const { video, image_list } = detail;
  if (video && typeof video === 'object') return 'video';
  if (Array.isArray(image_list) && image_list.length > 0) return 'image';
  return normalType(textIn(detail, 'note_type', 'noteType', 'type'));
}

function normalType(type = ''): NoteType {
  const name = type.toLowerCase();
  if (name === 'video') return 'video';
  return ['normal', 'image', '图文'].includes(name) ? 'image' : 'unknown';
}

/** The first that is a picture: pages also name films, and what only they themselves can load. */
function coverOf(candidates: unknown[]): string | undefined {
  // What is not text becomes "", which the search below skips. The blob and data schemes count
  // only at the start, the film marks anywhere in the address.
  const addresses = candidates.map((value) => (typeof value === 'string' ? value.trim() : ''));
  const cover = addresses.find((url) => url && !/^(blob|data):|\.mp4|\/stream\//i.test(url));
  return cover && withHttps('xhs', cover);
}
