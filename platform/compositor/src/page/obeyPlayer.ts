/*
 * Connects a film page in a frame with the player around it by messages. Requests to seek, play or
 * pause change the shared `time`, `plays` and `zero`; `show` then brings the film to that time and
 * reports it back. While the film plays, `tick` derives the time from the true clock and calls
 * itself again at the next browser frame.
 */
import { spanOnFilm } from '../composition/times';
import { documentReader } from './clips';
import { coverPage } from './coverPage';
import type { FilmRuntime } from './FilmRuntime';
import { real } from './filmClock';
import type { Asked, FilmOutline, FromFilm } from './playerMessages';
import { findUnplayable, setFilmPlays } from './playingMedia';
import type { RuntimeSettings } from './RuntimeSettings';

/** Lets the player around this page run the film: it asks, the film keeps the time. */
export async function obeyPlayer(film: FilmRuntime, { player, outline }: RuntimeSettings): Promise<void> {
  if (!player || window.parent === window) return;
  const tell = (message: FromFilm): void => window.parent.postMessage(message, player);
  const fail = (error: unknown): void => {
    tell({ film: 'error', message: error instanceof Error ? error.message : String(error) });
  };
  window.addEventListener('error', ({ message }) => message && fail(message));
  window.addEventListener('unhandledrejection', ({ reason }) => fail(reason));
  if (!outline) return fail('The page has no root: give one element the attribute data-composition-id');

  const end = outline.start + outline.duration;
  let time = outline.start;
  let plays = false;
  // Number of the player's latest request. It goes back with every time, so that the player can
  // drop answers given before its last request was heard.
  let ask = 0;
  // The true time at which the film's clock would have stood at 0.
  let zero = 0;

  const uncover = coverPage();
  const show = async (): Promise<void> => {
    setFilmPlays(plays);
    // At its very end every clip is over: the last picture stays, as in a film.
    const shown = film.seek(Math.min(time, end - 0.002)).catch(fail);
    // From here on only the clips of this moment are there.
    uncover();
    await shown;
    tell({ film: 'time', time, plays, ask });
  };
  const tick = async (): Promise<void> => {
    if (!plays) return;
    time = Math.min(end, (real.now() - zero) / 1000);
    // Cleared before the last `show`, so that the player hears of the stop together with the end
    // time; the tick after it returns at once.
    if (time >= end) plays = false;
    await show();
    real.frame(() => void tick());
  };

  window.addEventListener('message', ({ data, origin, source }: MessageEvent<Asked>) => {
    if (origin !== player || source !== window.parent) return;
    ({ ask } = data);
    const wasPlaying = plays;
    if (data.film === 'seek') time = Math.min(end, Math.max(outline.start, data.time));
    else plays = data.film === 'play';
    // Playing from the end starts over; otherwise the first tick would stop it again.
    if (plays && time >= end - 0.001) time = outline.start;
    // With the true clock at 5000 ms and the film at 2 s, zero is 3000; at 5500 ms `tick` then
    // gets 2.5 s.
    zero = real.now() - time * 1000;
    // A film that plays already needs no new tick: the next one reads the changed `zero`.
    if (plays && !wasPlaying) void tick();
    else if (!plays) void show();
  });

  const { problem } = await film.ready();
  if (problem) fail(problem);
  const unplayable = findUnplayable();
  if (unplayable) fail(`This preview cannot play ${unplayable}. A film can, unless the file is damaged.`);
  tell({ film: 'ready', outline: { ...outline, clips: clipsOfPage(outline) } });
  await show();
}

function clipsOfPage({ start, duration }: Omit<FilmOutline, 'clips'>): FilmOutline['clips'] {
  return [...document.querySelectorAll('[data-track-index][data-start]')].map((element) => {
    const span = spanOnFilm(element, documentReader);
    // A clip without an end lasts as long as the film: starting at 4 s in a film from 0 to 10 s,
    // it gets 6 s.
    return {
      id: element.id || element.localName,
      tag: element.localName,
      track: Number(element.getAttribute('data-track-index')) || 0,
      start: span.start,
      duration: (span.end ?? start + duration) - span.start,
    };
  });
}
