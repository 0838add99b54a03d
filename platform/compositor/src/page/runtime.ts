import { addHidingRule, showClips } from './clips';
import { installFilmClock, real, runFrameCallbacks, setFilmClock } from './filmClock';
import { adoptTimelines, registeredTimelines, seekTimelines } from './gsapTimelines';
import { obeyPlayer } from './obeyPlayer';
import { playingMedia } from './playingMedia';
import type { RuntimeSettings } from './RuntimeSettings';
import { seekStyleAnimations } from './styleAnimations';
import { videoPictures } from './videoPictures';

/** The script that every film page gets before its own: it sets the film time, in render and preview alike. */
export interface FilmRuntime {
  /** Opens the gate before the page's scripts once the fonts that the page names are loaded. */
  loadFonts(): Promise<void>;
  /** Resolves when the page can be filmed. */
  ready(): Promise<FilmReadiness>;
  /** Brings the page to a time of the film; resolves when nothing in it is still to come. */
  seek(time: number): Promise<void>;
  /** Resolves when the browser has drawn what stands now. Only where the browser draws by itself. */
  drawn(): Promise<void>;
}

export interface FilmReadiness {
  usesGsap: boolean;
  /** Keys of the registered timelines. */
  timelines: string[];
}

declare global {
  interface Window {
    __film: FilmRuntime;
    __filmSettings?: RuntimeSettings;
  }
}

const WAIT_MS = 10_000;

const settings = window.__filmSettings!;
delete window.__filmSettings;

installFilmClock(settings.epoch);
addHidingRule();
const showMedia = settings.media === 'film' ? videoPictures(settings) : playingMedia(settings);

// A script that broke will hardly register its timeline any more.
let registrationWait = WAIT_MS;
window.addEventListener('error', ({ error }) => {
  if (error) registrationWait = 1000;
});

let isReady = false;
// Scripts may build their scene in an animation frame. Until the film begins, time stands still but frames come.
const beat = (): void => {
  if (isReady) return;
  runFrameCallbacks();
  real.after(beat, 16);
};
real.after(beat, 16);

const pause = (milliseconds: number): Promise<void> => new Promise((done) => real.after(done, milliseconds));

async function until(holds: () => boolean, limit = () => WAIT_MS): Promise<void> {
  const start = real.now();
  while (!holds() && real.now() - start < limit()) await pause(15);
}

async function loadNamedFonts(): Promise<void> {
  const unnamed = new Set(settings.unnamedFamilies);
  const named = [...document.fonts].filter(({ family }) => !unnamed.has(family.replace(/^["']|["']$/g, '')));
  await Promise.all(named.map((font) => font.load().catch(() => undefined)));
}

window.__film = {
  async loadFonts() {
    await loadNamedFonts();
    await real.fetch(`/_film/open/${settings.ticket}`, { method: 'POST' });
  },

  async ready() {
    await until(() => document.readyState === 'complete');
    await Promise.all([
      until(() => [...document.images].every((image) => image.complete)),
      Promise.race([loadNamedFonts(), pause(WAIT_MS)]),
      settings.usesGsap &&
        until(
          () => registeredTimelines().length > 0,
          () => registrationWait,
        ),
    ]);
    isReady = true;
    adoptTimelines();
    return { usesGsap: settings.usesGsap, timelines: registeredTimelines().map(([id]) => id) };
  },

  async seek(time) {
    const seconds = time - settings.start;
    setFilmClock(seconds);
    showClips(time);
    seekTimelines(time, settings.start);
    seekStyleAnimations(seconds);
    runFrameCallbacks();
    await showMedia(time);
  },

  drawn: () => new Promise((done) => real.frame(() => real.frame(() => done()))),
};

if (settings.media === 'live') void obeyPlayer(window.__film, settings);
