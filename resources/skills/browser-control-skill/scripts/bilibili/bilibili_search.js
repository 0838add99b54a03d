// bilibili_search.js: the videos that a search finds.
const PARAMS = {
  keyword: '',
  page: 1,
  limit: 50,
  type: 'video',
};

return answer(async () => {
  const { keyword, page, limit, type } = PARAMS;
  const read = async (site) => {
    const query = { search_type: type, keyword, page: site, page_size: 50 };
    const { result } = await ask('/x/web-interface/search/type', query);
    return result ?? [];
  };
  // Cards on the open page can stand in for page 1 only. For later pages, or with no cards, the
  // first error goes on, so that `answer` still reports its reason.
  const rows = await readRows(page, limit, 50, read).catch((error) => {
    const cards = [...readCards().values()];
    if (page > 1 || cards.length === 0) throw error;
    return cards.slice(0, limit);
  });
  // Rows made from cards carry no `author` or `pubdate`, so both fields come out undefined.
  return {
    data: rows.map(({ bvid, title, author, pic, pubdate }) => ({
      bvid,
      title,
      author,
      pic,
      date: dateOf(pubdate),
    })),
  };
});
