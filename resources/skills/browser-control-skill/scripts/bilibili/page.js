// What may change on the site stands here.
const HOME = 'https://www.bilibili.com/';
const API = 'https://api.bilibili.com';
const SIGNED_OUT_CODES = [-101];
const REFUSED_CODES = [-352, -401, -412, -1200];
/** A page of the list, as the studio counts. */
const ROWS = 50;

if (!/(^|\.)bilibili\.com$/.test(location.hostname)) return { status: 'navigating', target_url: HOME };

async function ask(path, query = {}) {
  const response = await fetch(`${API}${path}?${new URLSearchParams(query)}`, { credentials: 'include' });
  const { code, message, data } = await readAnswer(response);
  if (SIGNED_OUT_CODES.includes(code)) stop(SIGNED_OUT);
  if (REFUSED_CODES.includes(code)) stop(NEEDS_HUMAN);
  if (code !== 0) throw new Error(message || `Code ${code}`);
  return data;
}

/** So many rows of a page of the list. The site has shorter pages, which `read` gets by their number from 1. */
async function readRows(page, limit, size, read) {
  const first = (page - 1) * ROWS;
  const rows = [];
  let site = Math.floor(first / size) + 1;
  for (let skip = first % size; rows.length < limit; skip = 0) {
    const found = await read(site++);
    rows.push(...found.slice(skip));
    if (found.length < size) break;
    await sleep(400);
  }
  return rows.slice(0, limit);
}

const dateOf = (seconds) => (seconds > 0 ? new Date(seconds * 1000).toISOString() : undefined);

/** The videos that the page shows, where the list itself is refused. */
function readCards() {
  const cards = new Map();
  for (const link of document.querySelectorAll('a[href*="/video/BV"]')) {
    const bvid = /BV\w{10}/.exec(link.href)[0];
    const card = cards.get(bvid) ?? { bvid, title: '' };
    const picture = link.querySelector('img');
    card.title ||= link.title || picture?.alt || (picture ? '' : link.textContent.trim());
    card.pic ||= picture?.currentSrc || picture?.src;
    cards.set(bvid, card);
  }
  return cards;
}
