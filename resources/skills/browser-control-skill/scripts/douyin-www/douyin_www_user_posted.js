// douyin_www_user_posted.js: what an account has published.
const PARAMS = {
  sec_user_id: '',
  limit: 50,
};

return answer(async () => {
  const { sec_user_id, limit } = PARAMS;
  if (!sec_user_id) stop(NO_INPUT);
  return readPosts('aweme/post/', { sec_user_id }, limit, { cursorName: 'max_cursor' });
});
