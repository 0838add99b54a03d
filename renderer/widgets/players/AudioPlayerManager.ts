/*
 * Puts one audio element behind many listeners and tells them whether it plays and where it
 * stands. `play` and `load` both go through `take`, which leaves the source alone when sound and
 * address are the same. The element's events lead to `setPlaying`, which claims or releases the
 * playback slot and starts or ends a loop over animation frames. That loop notifies the listeners
 * and watches for playback that no longer advances. Listeners are not told whose sound it is and
 * have to ask `isCurrentUrl`.
 */
import { mediaPageUrl } from '../mediaAddress';
import { claimPlayback, releasePlayback } from './playbackSlot';

export interface Playback {
  isPlaying: boolean;
  /** In seconds. */
  currentTime: number;
}

type Listener = (playback: Playback) => void;

/**
 * At 60 frames a second, 90 frames without progress are one and a half seconds.
 */
const STALLED_FRAMES = 90;
const PROGRESS_SECONDS = 0.001;

/** Plays every sound preview of a window on one element, so that starting one stops the others. */
export class AudioPlayerManager {
  private readonly listeners = new Set<Listener>();
  private url = '';
  /** The same with the version of its file. */
  private address = '';
  private frame: number | undefined;
  private playing = false;
  private rate = 1;
  private lastTime = 0;
  private stalledFrames = 0;
  private made: HTMLAudioElement | undefined;

  /**
   * Only the function is kept here; the element is made at its first use, so the shared player can
   * be created on import without `Audio`.
   */
  constructor(private readonly createAudioElement = () => new Audio()) {}

  private get element(): HTMLAudioElement {
    if (this.made) return this.made;
    const element = this.createAudioElement();
    this.made = element;
    element.preload = 'auto';
    for (const event of ['ended', 'pause', 'error']) {
      element.addEventListener(event, () => this.setPlaying(false));
    }
    element.addEventListener('play', () => this.setPlaying(true));
    return element;
  }

  get currentTime(): number {
    return this.element.currentTime;
  }

  get isPlaying(): boolean {
    return this.playing;
  }

  get playbackRate(): number {
    return this.rate;
  }

  /** Held between 0.2 and 4. */
  setPlaybackRate(rate: number): void {
    this.rate = Math.min(4, Math.max(0.2, rate));
    this.element.playbackRate = this.rate;
  }

  play(url: string, rate?: number): void {
    this.take(url, rate);
    this.element.play().catch((error) => {
      console.warn('Shared audio play failed:', error);
      this.setPlaying(false);
    });
  }

  /**
   * An arrow field, so that claiming and releasing the slot hand over the same function.
   */
  readonly pause = (): void => {
    this.element.pause();
    this.setPlaying(false);
  };

  toggle(url: string, rate?: number): void {
    if (this.playing && this.isCurrentUrl(url)) this.pause();
    else this.play(url, rate);
  }

  /** Holds a sound without playing it. */
  load(url: string, rate?: number): void {
    if (this.take(url, rate)) this.notify();
  }

  /** Addresses of one file in two schemes count as one. */
  isCurrentUrl(url: string): boolean {
    return withoutScheme(this.url) === withoutScheme(url);
  }

  seek(seconds: number): void {
    this.element.currentTime = seconds;
    // Without this, a jump from 60 back to 10 seconds would look stalled, as the time stays below
    // `lastTime`.
    this.lastTime = seconds;
    this.stalledFrames = 0;
    this.notify();
  }

  /** Calls the listener at once and, while a sound plays, at every frame. Answers the end of it. */
  subscribe(listener: Listener): () => void {
    this.listeners.add(listener);
    listener(this.snapshot());
    return () => this.listeners.delete(listener);
  }

  private take(url: string, rate?: number): boolean {
    if (rate !== undefined) this.setPlaybackRate(rate);
    const address = mediaPageUrl(url);
    // A file written anew keeps its `url` but gets a new address, such as `?v=8` after `?v=7`, and
    // has to be loaded again.
    if (this.isCurrentUrl(url) && this.address === address) return false;
    // Comes before the new `url` is set, so listeners of the old sound still find it current when
    // they hear that it has stopped.
    this.setPlaying(false);
    this.url = url;
    this.address = address;
    this.element.src = address;
    this.element.load();
    // A new source begins at the usual rate.
    this.element.playbackRate = this.rate;
    return true;
  }

  private setPlaying(playing: boolean): void {
    this.playing = playing;
    this.stalledFrames = 0;
    if (playing) {
      claimPlayback(this.pause);
      this.lastTime = this.element.currentTime;
      // A second play event keeps the loop that runs; listeners hear of the start at the next
      // frame.
      this.frame ??= requestAnimationFrame(this.follow);
      return;
    }
    if (this.frame !== undefined) cancelAnimationFrame(this.frame);
    this.frame = undefined;
    releasePlayback(this.pause);
    this.notify();
  }

  private readonly follow = (): void => {
    // Asked for before the check, because `setPlaying(false)` inside it cancels this frame; the
    // other way round the loop would go on after a stop.
    this.frame = requestAnimationFrame(this.follow);
    this.detectStalledPlayback();
    if (this.playing) this.notify();
  };

  /** Some sources stop without an event. */
  private detectStalledPlayback(): void {
    const { currentTime, paused, ended } = this.element;
    if (currentTime > this.lastTime + PROGRESS_SECONDS) {
      this.lastTime = currentTime;
      this.stalledFrames = 0;
    } else if (paused || ended) {
      this.setPlaying(false);
    } else {
      this.stalledFrames += 1;
      if (this.stalledFrames < STALLED_FRAMES) return;
      console.warn('[AudioPlayerManager] playback stalled, resetting state');
      this.pause();
    }
  }

  private notify(): void {
    const playback = this.snapshot();
    for (const listener of this.listeners) listener(playback);
  }

  private snapshot(): Playback {
    return { isPlaying: this.playing, currentTime: this.element.currentTime };
  }
}

const withoutScheme = (url: string) => url.replace(/^[a-z]+:\/\//, '');

/** The one player of the window. */
export const sharedAudioPlayer = new AudioPlayerManager();
