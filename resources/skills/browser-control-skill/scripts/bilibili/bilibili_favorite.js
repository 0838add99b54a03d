// bilibili_favorite.js: a folder of the user's favourites.
const PARAMS = {
  fid: 0,
  page: 1,
  limit: 50,
};

return answer(async () => {
  const { page, limit } = PARAMS;
  let folder = PARAMS.fid;
  // With `fid` 0 the user's own `mid` has to be asked first, since the folder list is found by it.
  // The first folder is taken, and a user without folders gets an empty list.
  if (!folder) {
    const { mid } = await ask('/x/web-interface/nav');
    const { list } = (await ask('/x/v3/fav/folder/created/list-all', { up_mid: mid })) ?? {};
    folder = list?.[0]?.id;
    if (!folder) return { data: [] };
  }
  const read = async (site) => {
    const { medias } = await ask('/x/v3/fav/resource/list', { media_id: folder, pn: site, ps: 20 });
    return medias ?? [];
  };
  // The 20 must equal `ps` above, because a shorter answer counts as the last: page 2 starts at
  // row 50, so at site page 3 with 10 rows skipped.
  const rows = await readRows(page, limit, 20, read);
  return {
    data: rows.map(({ bvid, title, upper, cover, pubtime }) => ({
      bvid,
      title,
      author: upper?.name,
      pic: cover,
      date: dateOf(pubtime),
    })),
  };
});
