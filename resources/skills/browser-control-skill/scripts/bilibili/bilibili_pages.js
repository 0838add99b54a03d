// bilibili_pages.js: a video and its parts.
const PARAMS = {
  bvid: '',
  aid: 0,
};

return answer(async () => {
  const { bvid, aid } = PARAMS;
  // `aid` counts only while `bvid` is empty; with both given, `bvid` wins.
  const video = await ask('/x/web-interface/view', bvid ? { bvid } : { aid });
  return {
    bvid: video.bvid,
    title: video.title,
    author: video.owner?.name,
    authorMid: video.owner?.mid,
    publishedAt: dateOf(video.pubdate),
    coverUrl: video.pic,
    pages: video.pages.map(({ cid, page, part }) => ({ cid, page, partTitle: part })),
  };
});
