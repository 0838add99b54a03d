import MusicTempo from 'music-tempo';

/** The detector's steps of time are made for this many samples a second. */
export const BEAT_SAMPLE_RATE = 44_100;
export const BEAT_LIBRARY = 'music-tempo@1.0.3';
/** A sound that begins this near to a beat, in seconds, is on it. */
const ON_BEAT_SEC = 0.05;

export interface DetectedBeats {
  /** Beats per minute; 0 when there is no steady beat. */
  bpm: number;
  /** How many of the beats a sound falls on, from 0 to 1. */
  confidence: number;
  /** Seconds. */
  beats: number[];
  /** Where sounds begin. */
  onsets: number[];
}

/** Listens to one channel of sound. Minutes of it take seconds, so this belongs into a thread of its own. */
export function detectBeats(samples: Float32Array): DetectedBeats {
  // It throws where it finds no tempo; called in this way it leaves behind what it has heard until then.
  const heard: Partial<MusicTempo> = Object.create(MusicTempo.prototype);
  try {
    (MusicTempo as unknown as (this: unknown, samples: Float32Array) => void).call(heard, samples);
  } catch {}
  const onsets = (heard.events ?? []).filter(Number.isFinite);
  const beats = (heard.beats ?? []).filter((beat) => beat >= 0);
  const isOnSound = (beat: number) => onsets.some((onset) => Math.abs(onset - beat) <= ON_BEAT_SEC);
  return {
    bpm: beats.length > 0 ? Number(heard.tempo) : 0,
    confidence: beats.length > 0 ? beats.filter(isOnSound).length / beats.length : 0,
    beats,
    onsets,
  };
}
