// This comes before every script of the collectors. A script is the body of a function that runs in the page.

const sleep = (milliseconds) => new Promise((done) => setTimeout(done, milliseconds));

/** Why nothing was found. The studio has the words for it, in the user's language. */
const SIGNED_OUT = 'not_logged_in';
const NEEDS_HUMAN = 'needs_human';
/** The post is gone, or not for everybody. */
const GONE = 'gone';
/** The account shows this list to nobody. */
const HIDDEN = 'hidden';
/** The user has not said of whom or what. */
const NO_INPUT = 'no_input';
const OFF_AIR = 'off_air';

function stop(reason) {
  throw Object.assign(new Error(''), { reason });
}

/** Answers what the work has found, or why it has found nothing. */
async function answer(work) {
  try {
    return { status: 'success', ...(await work()) };
  } catch (error) {
    return { status: 'error', message: error.message, ...(error.reason && { code: error.reason }) };
  }
}

/** What a site's service says. In its place comes the page to sign in, or one that tells of a fault. */
async function readAnswer(response) {
  const text = await response.text();
  // Who is taken for a machine gets an empty answer.
  if (!text) stop(NEEDS_HUMAN);
  if (!/^\s*</.test(text)) return JSON.parse(text);
  if (response.status === 200) stop(SIGNED_OUT);
  throw new Error(`HTTP ${response.status}`);
}

/** The first thing that `find` comes back with; nothing after so long. */
async function waitFor(find, milliseconds = 8000) {
  const end = Date.now() + milliseconds;
  while (true) {
    const found = find();
    if (found || Date.now() > end) return found;
    await sleep(200);
  }
}

/**
 * Scrolls on until there are `limit` posts, or no more come. `read` gives those in sight with their ids: pages take away
 * what has left the window.
 */
async function scrollThrough(read, limit, { box = document.scrollingElement, longest = 40_000 } = {}) {
  const found = new Map();
  const end = Date.now() + longest;
  for (let idle = 0; idle < 4; idle++) {
    const before = found.size;
    for (const [id, post] of read()) if (!found.has(id)) found.set(id, post);
    if (found.size > before) idle = 0;
    if (found.size >= limit || Date.now() > end) break;
    box.scrollBy(0, Math.max(600, box.clientHeight * 0.9));
    await sleep(700);
  }
  return [...found.values()].slice(0, limit);
}

/** "1.2万" and "3,400" as numbers. */
function countOf(text) {
  if (text === undefined || text === null || text === '') return undefined;
  const [, number, unit] = /([\d.]+)\s*([万亿wk]?)/i.exec(String(text).replaceAll(',', '')) ?? [];
  if (!number) return undefined;
  return Math.round(
    Number(number) * { 万: 1e4, w: 1e4, 亿: 1e8, k: 1e3 }[unit.toLowerCase()] || Number(number),
  );
}
