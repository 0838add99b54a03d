import { clampFrame, type LtxDirectorTimeline } from '../../../common/generation';
import { claimPlayback, mediaPageUrl, releasePlayback } from '../../widgets';
import { isFrameInSegment, segmentSourceSeconds, syncMedia } from './mediaSync';

export interface ShownTimeline {
  timeline: Pick<LtxDirectorTimeline, 'segments' | 'audioSegments'>;
  frameRate: number;
  visibleFrames: number;
}

/**
 * The playhead of a timeline, and the films and sounds that run along with it. Nothing is rendered: each plays from its
 * own file.
 */
export class TimelinePlayer {
  /** Where the playhead is; between two frames while it runs. */
  frame = 0;
  private shown: ShownTimeline = {
    timeline: { segments: [], audioSegments: [] },
    frameRate: 24,
    visibleFrames: 1,
  };
  /** From when and where it runs: slow frames of the window do not slow the film down. */
  private run: { frame: number; time: number } | undefined;
  private request = 0;
  private readonly listeners = new Set<() => void>();
  /** By segment. */
  private readonly films = new Map<string, HTMLVideoElement>();
  private readonly sounds = new Map<string, HTMLAudioElement>();

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  get isPlaying(): boolean {
    return this.run !== undefined;
  }

  show(shown: ShownTimeline): void {
    const before = this.shown;
    this.shown = shown;
    const isOtherTime = shown.frameRate !== before.frameRate || shown.visibleFrames !== before.visibleFrames;
    if (this.run && isOtherTime) this.run = { frame: this.frame, time: performance.now() };
    this.loadSounds();
    if (this.frame > shown.visibleFrames) this.seek(shown.visibleFrames);
    else if (!this.run) this.syncFilms();
  }

  /** The film in a card; answers the way to take it back. */
  attachFilm(segmentId: string, film: HTMLVideoElement): () => void {
    this.films.set(segmentId, film);
    this.syncFilms();
    return () => this.films.delete(segmentId);
  }

  readonly toggle = (): void => (this.run ? this.stop() : this.play());

  play(): void {
    if (this.frame >= this.shown.visibleFrames) this.frame = 0;
    claimPlayback(this.stop);
    this.run = { frame: this.frame, time: performance.now() };
    this.follow();
  }

  readonly stop = (): void => {
    if (!this.run) return;
    this.run = undefined;
    cancelAnimationFrame(this.request);
    releasePlayback(this.stop);
    this.sync();
    this.tell();
  };

  /** The sounds stay silent. */
  seek(frame: number): void {
    this.stop();
    const wanted = clampFrame(frame, this.shown.visibleFrames);
    if (wanted === this.frame) return;
    this.frame = wanted;
    this.syncFilms();
    this.tell();
  }

  /** Lets all files go. */
  close(): void {
    this.stop();
    this.shown = { ...this.shown, timeline: { segments: [], audioSegments: [] } };
    this.loadSounds();
  }

  private readonly follow = (): void => {
    if (!this.run) return;
    const { frameRate, visibleFrames } = this.shown;
    const seconds = (performance.now() - this.run.time) / 1000;
    this.frame = Math.min(visibleFrames, this.run.frame + seconds * frameRate);
    if (this.frame < visibleFrames) {
      this.request = requestAnimationFrame(this.follow);
      this.sync();
      this.tell();
    } else this.stop();
  };

  private sync(): void {
    this.syncFilms();
    for (const segment of this.shown.timeline.audioSegments) {
      const sound = this.sounds.get(segment.id);
      if (sound) this.syncTo(segment, sound);
    }
  }

  private syncFilms(): void {
    for (const segment of this.shown.timeline.segments) {
      const film = this.films.get(segment.id);
      if (film) this.syncTo(segment, film);
    }
  }

  private syncTo(
    segment: Parameters<typeof segmentSourceSeconds>[1],
    player: HTMLVideoElement | HTMLAudioElement,
  ): void {
    syncMedia(player, {
      isPlaying: this.isPlaying,
      isInSegment: isFrameInSegment(this.frame, segment),
      seconds: segmentSourceSeconds(this.frame, segment, this.shown.frameRate),
    });
  }

  /** Ahead of time, so that each is there when the playhead comes. Those of segments that are gone go too. */
  private loadSounds(): void {
    const wanted = new Map(
      this.shown.timeline.audioSegments.map(({ id, assetUrl }) => [id, assetUrl && mediaPageUrl(assetUrl)]),
    );
    for (const [segmentId, sound] of this.sounds) {
      if (wanted.get(segmentId) === sound.dataset.url) continue;
      this.sounds.delete(segmentId);
      sound.pause();
      sound.removeAttribute('src');
      sound.load();
    }
    for (const [segmentId, address] of wanted) {
      if (!address || this.sounds.has(segmentId)) continue;
      const sound = new Audio();
      sound.dataset.url = address;
      sound.preload = 'auto';
      sound.src = address;
      this.sounds.set(segmentId, sound);
    }
  }

  private tell(): void {
    for (const listener of this.listeners) listener();
  }
}
