// douyin_www_mix_aweme.js: the posts of a collection.
const PARAMS = {
  mix_id: '',
  limit: 20,
};

return answer(() => readPosts('mix/aweme/', { mix_id: PARAMS.mix_id }, PARAMS.limit));
