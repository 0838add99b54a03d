// bilibili_history.js: what the user has watched last.
const PARAMS = {
  limit: 30,
};

return answer(async () => {
  const { list } = await ask('/x/web-interface/history/cursor', { type: 'archive', ps: 30 });
  // Entries without a `bvid` go before the cut, so they don't use up `limit`. With one request
  // made, `limit` can only shorten the list.
  const rows = (list ?? []).filter(({ history }) => history?.bvid).slice(0, PARAMS.limit);
  return {
    data: rows.map(({ history, title, author_name, cover }) => ({
      bvid: history.bvid,
      title,
      author: author_name,
      pic: cover,
    })),
  };
});
