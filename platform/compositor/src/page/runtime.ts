import { seekAnimatedPictures } from './animatedPictures';
import { addHidingRule, showClips } from './clips';
import { coverPage } from './coverPage';
import type { FilmRuntime } from './FilmRuntime';
import { installFilmClock, real, runFrameCallbacks, setFilmClock } from './filmClock';
import { adoptTimelines, registeredTimelines, seekTimelines } from './gsapTimelines';
import { obeyPlayer } from './obeyPlayer';
import { holdStylePictures, pictureProblem, picturesAreThere } from './pictures';
import { playingMedia } from './playingMedia';
import { seekDrawings, seekStyleAnimations } from './styleAnimations';
import { videoPictures } from './videoPictures';
import { noteVolumes, startVolumes } from './volumes';
import { pause, until, WAIT_MS } from './waiting';

const settings = window.__filmSettings!;
delete window.__filmSettings;

installFilmClock(settings.epoch);
addHidingRule();
// A preview shows itself: nobody may ever ask it for a time.
const uncover = settings.media === 'film' ? coverPage() : undefined;
const showMedia = settings.media === 'film' ? videoPictures(settings) : playingMedia();

// A script that broke will hardly register its timeline any more.
let registrationWait = WAIT_MS;
window.addEventListener('error', ({ error }) => {
  if (error) registrationWait = 1000;
});

async function loadNamedFonts(): Promise<void> {
  const unnamed = new Set(settings.unnamedFamilies);
  const named = [...document.fonts].filter(({ family }) => !unnamed.has(family.replace(/^["']|["']$/g, '')));
  await Promise.all(named.map((font) => font.load().catch(() => undefined)));
}

/**
 * Scripts may build their scene in an animation frame: time stands still, but frames come. Always as many, or what
 * a script adds up from frame to frame would differ between browsers.
 */
async function runFirstFrames(): Promise<void> {
  const start = real.now();
  const isMissingTimeline = (): boolean =>
    settings.usesGsap && registeredTimelines().length === 0 && real.now() - start < registrationWait;
  for (let frame = 0; frame < 4 || isMissingTimeline(); frame++) {
    runFrameCallbacks();
    await pause(4);
  }
}

const fps = settings.fps ?? 30;
/** The first one that the page has not been through. */
let nextFrame = 0;

/** @param seconds since the film's first frame */
function goTo(seconds: number): void {
  showClips(seconds + settings.start);
  uncover?.();
  setFilmClock(seconds);
  seekTimelines(seconds + settings.start, settings.start);
  seekStyles(seconds);
  runFrameCallbacks();
  // They may have begun further ones.
  seekStyles(seconds);
}

function seekStyles(seconds: number): void {
  if (settings.usesStyleAnimations) seekStyleAnimations(seconds, settings.start);
}

const film: FilmRuntime = {
  async loadFonts() {
    startVolumes();
    await loadNamedFonts();
    await real.fetch(`/_film/open/${settings.ticket}`, { method: 'POST' });
  },

  async ready() {
    await until(() => document.readyState === 'complete');
    startVolumes();
    await runFirstFrames();
    holdStylePictures();
    await Promise.all([picturesAreThere(), Promise.race([loadNamedFonts(), pause(WAIT_MS)])]);
    // The page hears of a broken picture a moment later than we do, and may hide or replace it.
    await pause(4);
    adoptTimelines();
    return {
      usesGsap: settings.usesGsap,
      timelines: registeredTimelines().map(([id]) => id),
      problem: pictureProblem(),
    };
  },

  async seek(time) {
    const frame = Math.round((time - settings.start) * fps);
    // The frames in between are drawn by other browsers, or skipped. Where tweens overlap or a script counts its
    // steps, a frame comes out right only after all those before it.
    for (; nextFrame < frame; nextFrame++) goTo(nextFrame / fps);
    nextFrame = Math.max(nextFrame, frame + 1);
    const seconds = settings.media === 'film' ? frame / fps : time - settings.start;
    goTo(seconds);
    seekDrawings(seconds);
    if (settings.media === 'film') {
      await picturesAreThere();
      await seekAnimatedPictures(time);
    }
    await showMedia(time);
  },

  volumes(frames) {
    const lists: Record<string, number[]> = {};
    for (const end = nextFrame + frames; nextFrame < end; nextFrame++) {
      goTo(nextFrame / fps);
      noteVolumes(lists);
    }
    return lists;
  },

  drawn: () => new Promise((done) => real.frame(() => real.frame(() => done()))),
};

window.__film = film;
if (settings.media === 'live') void obeyPlayer(film, settings);
