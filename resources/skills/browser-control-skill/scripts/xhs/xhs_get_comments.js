// xhs_get_comments.js: what people say about the open note.
const PARAMS = {
  note_id: '',
  xsec_token: '',
  max_comments: 20,
  include_replies: true,
  fetch_all: true,
  max_replies_per_comment: 5,
  max_api_pages: 8,
  max_reply_api_pages: 3,
};

/** The part of the page that scrolls, and brings more. */
const SCROLLER = '.note-scroller';

function map({ id, userInfo, content, likeCount, createTime, ipLocation }) {
  return {
    id,
    user_id: userInfo?.userId,
    nickname: userInfo?.nickname,
    content,
    like_count: countOf(likeCount),
    create_time: createTime,
    ip_location: ipLocation,
  };
}

return answer(async () => {
  const { note_id, max_comments, include_replies, fetch_all, max_replies_per_comment, max_api_pages } =
    PARAMS;
  const entry = await findNote(note_id);
  // Both are functions so that each look gets the current values; a list kept from before the
  // scrolling could miss what the page has loaded since.
  const state = () => plain(entry.comments) ?? {};
  const list = () => plain(state().list) ?? [];
  await waitFor(() => state().firstRequestFinish || list().length > 0, 5000);
  // The first page comes with the note, so counting starts at 1: `max_api_pages` 8 allows at most
  // 7 scrolls.
  for (let page = 1; fetch_all && page < max_api_pages; page++) {
    const before = list().length;
    const box = document.querySelector(SCROLLER);
    if (!box || before >= max_comments || state().hasMore === false) break;
    box.scrollTo(0, box.scrollHeight);
    // The list must grow within 3 seconds; otherwise the scrolling ends and what is there is
    // returned.
    if (!(await waitFor(() => list().length > before, 3000))) break;
  }
  // The last page may overshoot, hence the cut. Replies are only those the page already holds;
  // none are loaded for them.
  const comments = list()
    .slice(0, max_comments)
    .map((comment) => ({
      ...map(comment),
      sub_comment_count: countOf(comment.subCommentCount) ?? 0,
      sub_comments: include_replies
        ? (plain(comment.subComments) ?? []).slice(0, max_replies_per_comment).map(map)
        : [],
    }));
  return {
    comments,
    returned: comments.length,
    reported_total: countOf(plain(entry.note).interactInfo?.commentCount),
    truncated: state().hasMore === true || list().length > comments.length,
  };
});
