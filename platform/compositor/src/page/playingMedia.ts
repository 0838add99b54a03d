import { readNumber, showsAt, spanOnFilm } from '../composition/times';
import { documentReader } from './clips';
import { fileNames } from './pictures';
import { startVolumes } from './volumes';

/** Further than this from the film's time, a playing element is set right. */
const DRIFT = 0.15;

/**
 * Asked for the very moment at which a picture begins, a browser often shows the one before: it cuts off the last digits
 * of times. A film takes pictures up to 1 ms before theirs, and a hair more than that finds the same ones.
 */
const LATER = 0.00101;

let filmPlays = false;

/** Whether the film runs; media elements follow it from the next `seek` on. */
export function setFilmPlays(plays: boolean): void {
  filmPlays = plays;
}

/** The names of the files that this browser cannot play: it knows fewer kinds than a film may hold. */
export function findUnplayable(): string {
  const elements = [...document.querySelectorAll<HTMLMediaElement>('video, audio')];
  return fileNames(elements.filter((element) => element.error || lacksPictures(element)));
}

const SOUND_FILE = /\.(mp3|wav|flac|m4a|aac|og[ga]|opus|aiff?|wma)([?#]|$)/i;

/** Of a film in a way of writing that it doesn't know, a browser plays the sound alone, without a word. */
function lacksPictures(element: HTMLMediaElement): boolean {
  const isLoaded = element.readyState >= HTMLMediaElement.HAVE_METADATA;
  const hasNone = element instanceof HTMLVideoElement && isLoaded && element.videoWidth === 0;
  return hasNone && !SOUND_FILE.test(element.currentSrc);
}

/** Lets the page's own media elements follow the film: for the preview, where sound matters more than the exact frame. */
export function playingMedia(): (time: number) => Promise<void> {
  const { play, pause } = HTMLMediaElement.prototype;
  // Playing is the film's business. A page that tries it all the same is not disturbed by an error.
  HTMLMediaElement.prototype.play = async () => {};
  HTMLMediaElement.prototype.pause = () => {};

  return async (time) => {
    startVolumes();
    for (const element of document.querySelectorAll<HTMLMediaElement>('video, audio')) {
      const span = spanOnFilm(element, documentReader);
      const source = time - span.start + (readNumber(element.getAttribute('data-source-start')) ?? 0);
      const at = filmPlays ? source : source + LATER;
      const { duration } = element;
      const wanted = element.loop && duration > 0 ? at % duration : Math.min(at, duration || at);
      const runs = filmPlays && showsAt(time, span) && !(wanted >= duration);
      // Only videos can be silent in a film.
      if (element instanceof HTMLAudioElement) element.muted = false;
      if (!runs && !element.paused) pause.call(element);
      const drift = Math.abs(element.currentTime - wanted);
      if (showsAt(time, span) && drift > (runs ? DRIFT : LATER / 2)) element.currentTime = wanted;
      // Refused until the user has touched the page: the film then runs without this sound.
      if (runs && element.paused) play.call(element).catch(() => {});
    }
  };
}
