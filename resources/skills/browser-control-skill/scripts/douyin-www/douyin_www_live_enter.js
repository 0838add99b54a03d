// douyin_www_live_enter.js: a live room and its streams.
const PARAMS = {
  web_rid: '',
};

/** The room is open. */
const ON_AIR = 2;

return answer(async () => {
  const { web_rid } = PARAMS;
  const query = {
    web_rid,
    app_name: 'douyin_web',
    live_id: 1,
    enter_from: 'web_live',
    browser_name: 'Chrome',
  };
  // This service lies on another host, so `api` replaces the default base; `ask` still adds the
  // CLIENT fields and checks the status code.
  const { data } = await ask('webcast/room/web/enter/', query, { api: 'https://live.douyin.com/' });
  // The inner `data` is a list of rooms, with `user` standing beside it.
  const [room] = data?.data ?? [];
  // A missing room and a closed one end alike, as off air.
  if (!room || room.status !== ON_AIR) stop(OFF_AIR);
  const nickname = data.user?.nickname ?? room.owner?.nickname;
  const cover = room.cover?.url_list?.at(-1);
  return {
    items: [
      {
        aweme_id: web_rid,
        web_rid,
        title: room.title,
        author: nickname,
        cover_url: cover,
        detail_url: `https://live.douyin.com/${web_rid}`,
      },
    ],
    live: { title: room.title, nickname, flvPullUrl: room.stream_url?.flv_pull_url },
  };
});
