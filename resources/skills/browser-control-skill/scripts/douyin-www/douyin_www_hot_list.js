// douyin_www_hot_list.js: a post for each entry of a hot board.
const PARAMS = {
  board_index: 0,
};

return answer(async () => {
  const { board_index } = PARAMS;
  const query = { detail_list: 1, source: 6, board_type: board_index, board_sub_type: '' };
  const { data } = await ask('hot/search/list/', query);
  const items = (data?.word_list ?? []).flatMap(({ word, word_cover, aweme_infos, group_id }) => {
    const [post] = aweme_infos ?? [];
    if (post) return toItem(post);
    // An entry without its posts names the leading one.
    return /^\d{19}$/.test(group_id)
      ? { aweme_id: group_id, title: word, cover_url: word_cover?.url_list?.at(-1) }
      : [];
  });
  return { items };
});
