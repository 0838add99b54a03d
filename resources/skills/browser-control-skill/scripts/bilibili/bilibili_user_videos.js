// bilibili_user_videos.js: what an uploader has published, the newest first.
const PARAMS = {
  uid: '',
  page: 1,
  limit: 50,
};

return answer(async () => {
  const { uid, page, limit } = PARAMS;
  const read = async (site) => {
    const query = { mid: uid, keywords: '', pn: site, ps: 50, orderby: 'pubdate' };
    return (await ask('/x/series/recArchivesByKeywords', query)).archives ?? [];
  };
  const rows = await readRows(page, limit, 50, read).catch(async (error) => {
    if (page > 1) throw error;
    // The size test is needed because an empty array is truthy and would end the wait at once. If
    // no card shows up within the default 8 seconds, `waitFor` gives false and the first error is
    // thrown again.
    const cards = await waitFor(() => readCards().size > 0 && [...readCards().values()]);
    if (!cards) throw error;
    return cards.slice(0, limit);
  });
  return {
    data: rows.map(({ bvid, title, pic, pubdate }) => ({ bvid, title, pic, date: dateOf(pubdate) })),
  };
});
