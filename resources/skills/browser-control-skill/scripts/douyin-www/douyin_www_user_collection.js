// douyin_www_user_collection.js: what the user himself has marked with a star.
const PARAMS = {
  limit: 50,
};

return answer(() => readPosts('aweme/listcollection/', {}, PARAMS.limit, { method: 'POST' }));
