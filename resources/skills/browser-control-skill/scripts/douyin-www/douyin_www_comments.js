// douyin_www_comments.js: what people say about a post.
const PARAMS = {
  aweme_id: '',
  include_replies: true,
  limit: 200,
  count: 20,
  count_reply: 3,
};

const map = ({ cid, text, digg_count, user, create_time, ip_label }) => ({
  cid,
  text,
  digg_count,
  user: user?.nickname,
  create_time,
  ip_label,
});

return answer(async () => {
  // The studio names only the limits that it has.
  const { aweme_id, include_replies, limit = 200, count = 20, count_reply = 3 } = PARAMS;
  const comments = [];
  let cursor = 0;
  let total;
  let has_more = true;
  while (has_more && comments.length < limit) {
    const found = await ask('comment/list/', { aweme_id, cursor, count });
    for (const comment of found.comments ?? []) {
      const { reply_comment_total = 0, cid } = comment;
      // Only a comment that reports replies costs a second request, and only one page of
      // `count_reply` is asked for. `reply_comment_total` keeps the site's own number, so it can
      // exceed the replies returned.
      const replies =
        include_replies && reply_comment_total > 0
          ? await ask('comment/list/reply/', {
              item_id: aweme_id,
              comment_id: cid,
              cursor: 0,
              count: count_reply,
            })
          : {};
      comments.push({
        ...map(comment),
        reply_comment_total,
        replies: (replies.comments ?? []).map((reply) => ({ ...map(reply), reply_id: reply.reply_id })),
      });
      // Leaving in the middle of a page saves the reply requests for comments beyond `limit`.
      if (comments.length >= limit) break;
    }
    total = found.total;
    has_more = Boolean(found.has_more);
    // Where the site names no next place, the cursor moves on by the page size: 0, 20, 40.
    cursor = found.cursor ?? cursor + count;
    await sleep(300);
  }
  return { comments, total, returned: comments.length, has_more };
});
