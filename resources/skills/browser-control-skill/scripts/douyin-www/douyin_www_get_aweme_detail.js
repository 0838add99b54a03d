// douyin_www_get_aweme_detail.js: one post; with `include_raw` all that the site tells of it.
const PARAMS = {
  aweme_id: '',
  include_raw: false,
};

return answer(async () => {
  const { aweme_id, include_raw } = PARAMS;
  const { aweme_detail } = await ask('aweme/detail/', { aweme_id });
  if (!aweme_detail) stop(GONE);
  const { statistics } = aweme_detail;
  return { items: [toItem(aweme_detail)], ...(include_raw && { aweme_detail, statistics }) };
});
