// douyin_www_user_likes.js: what an account likes, where it shows that.
const PARAMS = {
  sec_user_id: '',
  limit: 50,
};

return answer(async () => {
  const { sec_user_id, limit } = PARAMS;
  if (!sec_user_id) stop(NO_INPUT);
  return readPosts('aweme/favorite/', { sec_user_id }, limit, { cursorName: 'max_cursor' });
});
