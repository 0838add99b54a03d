/*
 * Reads Xiaohongshu addresses and builds them, along with the parameters of the list scripts.
 * Pasted text becomes unique note links, while a list request becomes a page to open and a
 * matching set of parameters; both take their user or board id from the same helpers. Everything
 * is computed from the arguments, without state or network.
 */
import { SOCIAL_PLATFORMS, type XhsCollectRequest } from '../../../common/collectors';
import { idIn, isLink, splitShareText } from '../reading';

const { home } = SOCIAL_PLATFORMS.xhs;
/**
 * Tried in this order, and the first that matches gives the id. Without the g flag, exec and test
 * keep no position between calls, so the patterns can be shared.
 */
const NOTE_PATHS = [
  /(?:explore|discovery\/item)\/([a-z\d]+)/i,
  /search_result\/([a-z\d]+)/i,
  /user\/profile\/[a-z\d]+\/([a-z\d]+)/i,
];
/**
 * It also matches a note below a profile: user/profile/5abc/64de gives the user 5abc here, and the
 * note 64de through the last note pattern.
 */
const PROFILE = /user\/profile\/([a-z\d]+)/i;
const BOARD = /\/board\/([a-z\d]+)/i;
/** What share texts hold besides the link has other forms. */
const NOTE_ID = /^[\da-f]{24}$/i;

/** The script that reads the list of each mode. */
export const XHS_LIST_SCRIPTS = {
  search: 'xhs_search_notes.js',
  'user-posted': 'xhs_user_posted_notes.js',
  collects: 'xhs_user_collects.js',
  likes: 'xhs_user_likes.js',
  album: 'xhs_user_album_notes.js',
} as const;

const NOTES_ORDER = { 'user-posted': 0, collects: 1, likes: 2 } as const;
const NO_FILTERS = { sort_by: '', note_type: '', publish_time: '', search_scope: '', location: '' };

export function notePage(noteId: string, xsecToken?: string): string {
  return `${home}explore/${noteId}${xsecToken ? `?xsec_token=${xsecToken}` : ''}`;
}

/** Whether an address names a note, a user or a board. */
export function isXhsPage(address: string): boolean {
  return [...NOTE_PATHS, PROFILE, BOARD].some((path) => path.test(address));
}

export function xsecTokenOf(address: string): string | undefined {
  // The URL constructor throws on text that is no address, hence canParse first. A missing or
  // empty token becomes undefined.
  return (URL.canParse(address) && new URL(address).searchParams.get('xsec_token')) || undefined;
}

export interface XhsLink {
  /** Empty for a short link that only the browser can follow. */
  noteId: string;
  detailUrl: string;
  xsecToken?: string;
}

/** The notes that a text names, each once. */
export function splitXhsLinks(text: string): XhsLink[] {
  const links = new Map<string, XhsLink>();
  for (const piece of splitShareText(text)) {
    const found = readXhsLink(piece);
    // Short links have no id, so they are told apart by their address. For a note named twice the
    // first link stays, with its token.
    const key = found && (found.noteId || found.detailUrl);
    if (key && !links.has(key)) links.set(key, found);
  }
  return [...links.values()];
}

function readXhsLink(piece: string): XhsLink | undefined {
  const noteId = NOTE_PATHS.map((path) => path.exec(piece)?.[1]).find(Boolean);
  if (isLink(piece)) {
    if (noteId) return { noteId, detailUrl: piece, xsecToken: xsecTokenOf(piece) };
    // Any other link without a note id is dropped, for example one to a profile.
    return /^https?:\/\/xhslink\.com\//i.test(piece) ? { noteId: '', detailUrl: piece } : undefined;
  }
  // A bare id has to be 24 hex digits; its page is built without a token.
  return NOTE_ID.test(piece) ? { noteId: piece, detailUrl: notePage(piece) } : undefined;
}

export function buildXhsNavigateUrl(request: XhsCollectRequest): string {
  const { mode, keyword = '' } = request;
  if (mode === 'search') {
    const query = new URLSearchParams({ keyword: keyword.trim(), source: 'web_explore_feed' });
    // The keyword is trimmed and encoded, so " red tea " becomes keyword=red+tea; a blank one
    // opens the front page.
    return keyword.trim() ? `${home}search_result?${query}` : home;
  }
  const [path, id] =
    mode === 'album' ? ['board', albumIdOf(request)] : (['user/profile', userIdOf(request)] as const);
  // Without an id the front page is opened.
  return id ? `${home}${path}/${encodeURIComponent(id)}` : home;
}

export function buildXhsScriptParams(request: XhsCollectRequest): object {
  const { mode, keyword = '', searchFilters, limit = 50 } = request;
  if (mode === 'search') {
    // The filters are applied only if at least one differs from an empty string; without
    // searchFilters the blank set is sent and apply_filters is false.
    return {
      keyword,
      source: 'web_explore_feed',
      filters: searchFilters ?? NO_FILTERS,
      wait_timeout_ms: 12_000,
      apply_filters: Object.values(searchFilters ?? {}).some((value) => value !== ''),
      include_raw: false,
    };
  }
  if (mode === 'album') return { album_id: albumIdOf(request), limit };
  // The cast covers the three modes in the table, so likes gives 2. Links would find no number,
  // but collectNotes handles that mode before it gets here.
  return { user_id: userIdOf(request), notes_order: NOTES_ORDER[mode as 'likes'], limit };
}

const userIdOf = ({ userId, profileUrl }: XhsCollectRequest) => idIn(PROFILE, userId, profileUrl);
const albumIdOf = ({ albumId, albumUrl }: XhsCollectRequest) => idIn(BOARD, albumId, albumUrl);
