/*
 * Translates the loosely typed answers of the Douyin page scripts into the shapes that the rest of
 * the program uses: posts, media, figures, comments and a stream address. Fields are read by name
 * through the shared reading helpers, often under two spellings, and fallbacks fill some of the
 * gaps. Media from a post's own description pass through one picker that ranks the encodings of a
 * film. The functions hold no state; a failed answer or a room without a stream ends in an
 * exception.
 */
import type { CollectMediaItem, DouyinItem } from '../../../common/collectors';
import { presentFields } from '../../../common/json';
import type { PageScriptResult } from '../browser';
import { assertFound, isoTimeOf, numberIn, recordOf, recordsIn, statusOf, textIn } from '../reading';
import { postPage } from './douyinAddresses';

// What the page scripts answer, as posts.

type Fields = Record<string, unknown>;

export function parseDouyinItems(result: PageScriptResult, limit: number): DouyinItem[] {
  assertFound(result, 'Collect failed');
  // A failed answer has to stop here, or it would pass for an empty list.
  return recordsIn(result.items ?? result.notes)
    .flatMap((item): DouyinItem | [] => {
      const awemeId = textIn(item, 'awemeId', 'aweme_id', 'id');
      // A record without an id is dropped before the list is cut, so it takes no place: with a
      // limit of 2 and three records, the first lacking an id, the other two are returned.
      if (!awemeId) return [];
      // Both spellings are compared with the known types, so an unknown value in one does not hide
      // a known one in the other. If neither is known, contentType is undefined.
      const types = [item.contentType, item.content_type];
      return presentFields({
        awemeId,
        secUserId: textIn(item, 'secUserId', 'sec_user_id'),
        mixId: textIn(item, 'mixId', 'mix_id'),
        title: textIn(item, 'title', 'desc') ?? 'untitled',
        author: textIn(item, 'author', 'nickname') ?? 'unknown',
        coverUrl: textIn(item, 'coverUrl', 'cover_url'),
        detailUrl: textIn(item, 'detailUrl', 'detail_url') ?? postPage(awemeId),
        contentType: (['slides', 'image', 'video'] as const).find((type) => types.includes(type)),
        webRid: textIn(item, 'webRid', 'web_rid'),
      });
    })
    .slice(0, limit);
}

export function parseDouyinMediaList(result: PageScriptResult): CollectMediaItem[] {
  return recordsIn(result.media).flatMap((item) => {
    const url = textIn(item, 'rawUrl', 'url');
    return url ? mediaItem(item.type === 'video' ? 'video' : 'image', url) : [];
  });
}

/** The media of a post as the platform itself describes it. */
export function mapAwemeDetail({ images, video, create_time }: Fields): {
  publishedAt?: string;
  media: CollectMediaItem[];
} {
  // Pictures take precedence: the post's own video is looked at only when there are none. A
  // picture that carries a video counts as a film.
  const pictures = recordsIn(images);
  const media =
    pictures.length > 0
      ? pictures.map((picture) =>
          picture.video
            ? mediaItem('video', pickBestDouyinVideo(picture.video))
            : mediaItem('image', lastOf(picture.url_list)),
        )
      : [mediaItem('video', pickBestDouyinVideo(video))];
  // The pickers answer an empty string when they find no address; such entries go here, so the
  // list may be empty.
  return { publishedAt: isoTimeOf(create_time), media: media.filter(({ url }) => url) };
}

/** The sharpest, then the smoothest, then the one with most data. */
export function pickBestDouyinVideo(video: unknown): string {
  const variants = recordsIn(recordOf(video).bit_rate).map((variant) => {
    const address = recordOf(variant.play_addr);
    // The longer side counts, so an upright 1080 by 1920 film ranks level with a 1920 by 1080 one.
    const side = Math.max(numberIn(address, 'height') ?? 0, numberIn(address, 'width') ?? 0);
    const further = [numberIn(variant, 'FPS'), numberIn(variant, 'bit_rate'), numberIn(address, 'data_size')];
    return { rank: [side, ...further.map((value) => value ?? 0)], url: lastOf(address.url_list) };
  });
  // Ranks are compared at the first place where they differ. [1920, 30, 2000, 0] against [1920,
  // 60, 1500, 0] differs at place 1, and 30 - 60 puts the smoother one later despite its lower bit
  // rate.
  variants.sort(({ rank: one }, { rank: other }) => {
    const place = one.findIndex((value, index) => value !== other[index]);
    return place < 0 ? 0 : one[place]! - other[place]!;
  });
  // The sort is ascending, so the best is last; among equals the one listed last wins.
  return variants.at(-1)?.url ?? '';
}

export function readDouyinStats(result: PageScriptResult) {
  // Figures inside aweme_detail win over those at the top level of the answer.
  const raw = recordOf(result.aweme_detail).statistics ?? result.statistics;
  const counts = recordOf(raw);
  const stats = {
    likeCount: numberIn(counts, 'digg_count'),
    collectCount: numberIn(counts, 'collect_count'),
    shareCount: numberIn(counts, 'share_count'),
    commentCount: numberIn(counts, 'comment_count'),
    playCount: numberIn(counts, 'play_count'),
  };
  return { ...stats, statsStatus: statusOf(Object.values(stats)) };
}

/** `asked` is how many comments were wanted at most. */
export function classifyDouyinComments(result: PageScriptResult, asked: number): 'success' | 'partial' {
  const comments = recordsIn(result.comments);
  const returned = numberIn(result, 'returned') ?? comments.length;
  const lacksReplies = comments.some(
    (comment) => (numberIn(comment, 'reply_comment_total') ?? 0) > recordsIn(comment.replies).length,
  );
  // Reaching the asked number counts as partial even without has_more: 20 returned of 20 asked may
  // be the cap and not the end. A comment that reports 3 replies but carries 2 makes the result
  // partial too.
  return result.has_more === true || returned >= asked || lacksReplies ? 'partial' : 'success';
}

export function normalizeDouyinComments(result: PageScriptResult): object {
  // Replies share the comment mapping and add their own replyId; they are not nested any deeper.
  const items = recordsIn(result.comments).map((comment) =>
    presentFields({
      ...mapComment(comment),
      replyTotal: numberIn(comment, 'reply_comment_total'),
      replies: recordsIn(comment.replies).map((reply) =>
        presentFields({ ...mapComment(reply), replyId: textIn(reply, 'reply_id') }),
      ),
    }),
  );
  return presentFields({
    total: numberIn(result, 'total'),
    returned: numberIn(result, 'returned') ?? items.length,
    items,
  });
}

function mapComment(comment: Fields): object {
  return {
    cid: textIn(comment, 'cid') ?? '',
    text: textIn(comment, 'text') ?? '',
    likeCount: numberIn(comment, 'digg_count'),
    nickname: textIn(comment, 'user'),
  };
}

/** The best of the streams that a live room offers. */
export function pickLiveStreamUrl(flvPullUrl: unknown): string {
  const streams = recordOf(flvPullUrl);
  // The named qualities come first, then whatever keys the object has, so a room that offers only
  // an unlisted quality can still give an address.
  const url = textIn(streams, 'FULL_HD1', 'HD1', 'SD1', 'SD2', ...Object.keys(streams));
  if (!url) throw new Error('FLV_URL_NOT_FOUND');
  return url;
}

function mediaItem(type: 'video' | 'image', url: string): CollectMediaItem {
  return { type, url, rawUrl: url };
}

function lastOf(urls: unknown): string {
  // A missing or empty list gives an empty string, which callers treat as no address.
  const last = Array.isArray(urls) ? urls.at(-1) : undefined;
  return typeof last === 'string' ? last.trim() : '';
}
