// douyin_www_search.js: the posts that a search finds.
const PARAMS = {
  keyword: '',
  channel: 0,
  limit: 30,
};

return answer(async () => {
  const { keyword, channel, limit } = PARAMS;
  if (!keyword.trim()) stop(NO_INPUT);
  const isVideo = Number(channel) === 1;
  const query = {
    keyword,
    search_channel: isVideo ? 'aweme_video_web' : 'aweme_general',
    search_source: 'normal_search',
  };
  return readPosts(isVideo ? 'search/item/' : 'general/search/single/', query, limit, {
    cursorName: 'offset',
    // People and topics stand among the posts.
    listOf: ({ data }) => (data ?? []).flatMap(({ aweme_info }) => aweme_info ?? []),
  });
});
