// douyin_www_user_collects_list.js: a folder of the user's favourites; without one, the first that holds anything.
const PARAMS = {
  collects_id: '',
  limit: 50,
};

return answer(async () => {
  const { collects_id, limit } = PARAMS;
  const readFolder = (id) => readPosts('collects/video/list/', { collects_id: id }, limit);
  if (collects_id) return readFolder(collects_id);
  const { collects_list } = await ask('collects/list/', { cursor: 0, count: 20 });
  for (const folder of collects_list ?? []) {
    const found = await readFolder(folder.collects_id_str ?? folder.collects_id);
    if (found.items.length > 0) return found;
  }
  return { items: [] };
});
