// What may change on the site stands here.
const HOME = 'https://www.douyin.com/';
const API = 'https://www.douyin.com/aweme/v1/web/';
const CLIENT = { device_platform: 'webapp', aid: '6383', channel: 'channel_pc_web', pc_client_type: '1' };
const SIGNED_OUT_CODES = [8, 2483];
/** A page that waits for a drag of a puzzle piece. */
const QUESTION = '#captcha_container, .captcha-verify-container';
const ROWS = 18;

if (!/(^|\.)douyin\.com$/.test(location.hostname)) return { status: 'navigating', target_url: HOME };

async function ask(path, query = {}, { method = 'GET', api = API } = {}) {
  const address = `${api}${path}?${new URLSearchParams({ ...CLIENT, ...query })}`;
  const response = await fetch(address, { method, credentials: 'include' });
  if (document.querySelector(QUESTION)) stop(NEEDS_HUMAN);
  const found = await readAnswer(response);
  if (SIGNED_OUT_CODES.includes(found.status_code)) stop(SIGNED_OUT);
  if (found.status_code) throw new Error(found.status_msg || `Code ${found.status_code}`);
  return found;
}

function toItem(post) {
  const { aweme_id, desc, author, video, images, mix_info } = post;
  const hasFilms = images?.some((picture) => picture?.video);
  return {
    aweme_id,
    sec_user_id: author?.sec_uid,
    mix_id: mix_info?.mix_id,
    title: desc,
    author: author?.nickname,
    cover_url: (images?.[0]?.url_list ?? video?.cover?.url_list)?.at(-1),
    content_type: images?.length ? (hasFilms ? 'slides' : 'image') : 'video',
  };
}

/** Reads page after page of a list. Its place goes on in `cursor`, which the site calls by two names. */
async function readPosts(path, query, limit, { method, cursorName = 'cursor', listOf } = {}) {
  const posts = [];
  let cursor = 0;
  while (posts.length < limit) {
    const place = { [cursorName]: cursor, count: ROWS };
    const found = await ask(path, { ...query, ...place }, { method });
    posts.push(...(listOf ? listOf(found) : (found.aweme_list ?? [])));
    cursor = found.max_cursor ?? found.cursor ?? cursor + ROWS;
    if (!found.has_more) break;
    await sleep(500);
  }
  return { items: posts.slice(0, limit).map(toItem) };
}
