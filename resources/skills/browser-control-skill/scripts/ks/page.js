// What may change on the site stands here.
const HOME = 'https://www.kuaishou.com/';
const SITES = /(^|\.)(kuaishou\.com|gifshow\.com|chenzhongtech\.com)$/;
const PHOTO_FIELDS = 'author { id name } photo { id caption coverUrl photoUrl timestamp }';
const DETAIL =
  'query visionVideoDetail($photoId: String, $page: String) ' +
  `{ visionVideoDetail(photoId: $photoId, page: $page) { status ${PHOTO_FIELDS} } }`;
const USER = 'query userInfoQuery { userInfo { id name } }';

if (!SITES.test(location.hostname)) {
  // A script whose PARAMS lack `detail_url` goes to HOME too, as undefined is tested as the text
  // "undefined".
  const isLink = /^https?:/.test(PARAMS.detail_url);
  return { status: 'navigating', target_url: isLink ? PARAMS.detail_url : HOME };
}

async function ask(operationName, query, variables = {}) {
  // The path is relative, so the query goes to whichever of the SITES the page is on.
  const response = await fetch('/graphql', {
    method: 'POST',
    credentials: 'include',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ operationName, query, variables }),
  });
  const { data, result } = await readAnswer(response);
  // 400002 asks for a drag of a puzzle piece, 109 for a sign-in.
  if (result === 400002) stop(NEEDS_HUMAN);
  if (result === 109) stop(SIGNED_OUT);
  // Callers take fields straight from the answer, so it must be a record even without `data`.
  return data ?? {};
}
