// bilibili_playurl.js: where the film of a part lies, in the wished quality or the next lower one.
const PARAMS = {
  bvid: '',
  cid: 0,
  qn: 80,
};

/** Separate streams of every kind. */
const FNVAL = 4048;
/** H.264 plays everywhere. */
const AVC = 7;

return answer(async () => {
  const { bvid, cid, qn } = PARAMS;
  const { dash, durl, quality } = await ask('/x/player/playurl', { bvid, cid, qn, fnval: FNVAL, fourk: 1 });
  if (!dash) return { format: 'progressive', qn: quality, videoUrl: durl?.[0]?.url };
  const urlOf = (stream) => stream?.baseUrl ?? stream?.base_url;
  const allowed = dash.video.filter(({ id }) => id <= qn);
  const best = Math.max(...allowed.map(({ id }) => id));
  const films = allowed.filter(({ id }) => id === best);
  const sounds = [...(dash.audio ?? [])].sort((one, other) => other.bandwidth - one.bandwidth);
  const film = films.find(({ codecid }) => codecid === AVC) ?? films[0];
  // A few films are silent.
  if (sounds.length === 0) return { format: 'progressive', qn: best, videoUrl: urlOf(film) };
  return { format: 'dash', qn: best, videoUrl: urlOf(film), audioUrl: urlOf(sounds[0]) };
});
