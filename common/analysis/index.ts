export * from './sampledTime';

/** A film as it was probed. */
export interface VideoInfo {
  /** Pixels as it is shown; 0 without a picture. */
  width: number;
  height: number;
  /** Frames per second. */
  fps: number;
  /** Seconds. */
  duration: number;
}

/** What lies between two cuts of a film, in seconds. */
export interface SceneSegment {
  start: number;
  end: number;
  /** The middle, which shows the scene best. */
  recommendFrame: number;
}

export interface KeyframeThumbnail {
  /** Of its scene, from 0. */
  segmentIndex: number;
  /** Seconds from the start of the film. */
  time: number;
  filePath: string;
}
