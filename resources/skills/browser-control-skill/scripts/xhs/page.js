// What may change on the site stands here.
const HOME = 'https://www.xiaohongshu.com/';
const CARD = 'section.note-item';
const CARD_PARTS = {
  link: 'a[href*="xsec_token"], a[href*="/explore/"]',
  title: '.title',
  author: '.author .name, .name',
  film: '.play-icon',
};
/** Over a profile: its notes, what the user has saved, what he likes. */
const PROFILE_TABS = '.reds-tabs-list .reds-tab-item, .reds-sticky .reds-tab-item';
const SIGN_IN = '.login-container, .login-modal';
const QUESTION = /captcha|website-login/;
const MISSING = /^\/404/;

if (!/(^|\.)xiaohongshu\.com$/.test(location.hostname)) return { status: 'navigating', target_url: HOME };

/** Tells "nothing here" from what the user can change. */
function explainEmpty(otherwise) {
  if (QUESTION.test(location.pathname)) stop(NEEDS_HUMAN);
  if (document.querySelector(SIGN_IN)) stop(SIGNED_OUT);
  if (MISSING.test(location.pathname)) stop(GONE);
  if (otherwise) stop(otherwise);
}

function readCards() {
  const cards = new Map();
  for (const card of document.querySelectorAll(CARD)) {
    const links = [...card.querySelectorAll(CARD_PARTS.link)].map(({ href }) => new URL(href));
    const link = links.find(({ searchParams }) => searchParams.has('xsec_token')) ?? links[0];
    const noteId = link?.pathname.split('/').at(-1);
    if (!noteId) continue;
    const xsecToken = link.searchParams.get('xsec_token') ?? undefined;
    const query = xsecToken
      ? `?${new URLSearchParams({ xsec_token: xsecToken, xsec_source: 'pc_user' })}`
      : '';
    const textOf = (part) => card.querySelector(part)?.textContent.trim();
    cards.set(noteId, {
      noteId,
      xsecToken,
      title: textOf(CARD_PARTS.title),
      author: textOf(CARD_PARTS.author),
      coverUrl: card.querySelector('img')?.src,
      detailUrl: `${HOME}explore/${noteId}${query}`,
      noteType: card.querySelector(CARD_PARTS.film) ? 'video' : 'image',
    });
  }
  return cards;
}

async function readList(limit, longest) {
  const hasCards = () => document.querySelector(CARD) || document.querySelector(SIGN_IN);
  await waitFor(hasCards, longest);
  const notes = await scrollThrough(readCards, limit);
  if (notes.length === 0) explainEmpty();
  return { notes };
}

/** `order` is the place of the tab. */
async function readProfile({ user_id, notes_order, limit }) {
  if (!location.pathname.startsWith('/user/profile/')) explainEmpty(user_id ? GONE : NO_INPUT);
  if (notes_order > 0) {
    const tab = await waitFor(() => document.querySelectorAll(PROFILE_TABS)[notes_order]);
    if (!tab) explainEmpty(HIDDEN);
    tab.click();
    await sleep(1500);
  }
  return readList(limit);
}

/** The page keeps its data in a record, parts of which are wrapped. */
const plain = (value) => value?._rawValue ?? value?._value ?? value;

/** The page of a note brings its data along: where the site shows something else instead, nothing more will come. */
async function findNote(noteId) {
  const id = noteId || location.pathname.split('/').at(-1);
  const isRefused = () => MISSING.test(location.pathname) || document.querySelector(SIGN_IN);
  const read = () => {
    const notes = plain(plain(window.__INITIAL_STATE__?.note)?.noteDetailMap);
    const found = plain(notes?.[id]);
    return plain(found?.note)?.noteId ? found : undefined;
  };
  await waitFor(() => read() || isRefused(), 4000);
  return read() ?? explainEmpty(GONE);
}
