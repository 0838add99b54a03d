declare module 'music-tempo' {
  export default class MusicTempo {
    constructor(samples: Float32Array);
    /** Beats per minute, as text. */
    tempo: string | number;
    /** Seconds. */
    beats: number[];
    /** Where sounds begin, in seconds. */
    events: number[];
  }
}
