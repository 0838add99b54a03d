import { wav } from '../media';

const wave = (time: number, pitch: number) => Math.sin(time * pitch * 2 * Math.PI);

/** Always the same noise, so that a sound can be made again. */
const noise = (time: number) => {
  const value = Math.sin(Math.floor(time * 16_000) * 12.9898) * 43_758.5453;
  return (value - Math.floor(value)) * 2 - 1;
};

/** A murmur of as many syllables as there are to say, each with a tone of its own. `long`: seconds for one. */
export function speak(text: string, pitch: number, long: number): Buffer {
  const syllables = text.match(/\p{Script=Han}|[a-z]+|[，。？！,.?!…]/giu) ?? ['。'];
  return wav(syllables.length * long, (time) => {
    const syllable = syllables[Math.floor(time / long)] ?? '。';
    if (/^[，。？！,.?!…]/.test(syllable)) return 0;
    const swell = Math.sin(((time % long) / long) * Math.PI) ** 0.7;
    const tone = pitch * (1 + ((syllable.codePointAt(0)! % 7) - 3) * 0.03);
    return swell * (0.3 * wave(time, tone) + 0.16 * wave(time, tone * 2) + 0.1 * wave(time, tone * 5));
  });
}

/** Rain, wind or a horn, by the words for it. */
export function makeSound(prompt: string, seconds: number): Buffer {
  if (/horn/i.test(prompt)) {
    return wav(
      seconds,
      (time) => Math.min(time * 3, (seconds - time) * 3, 1) * (0.3 * wave(time, 98) + 0.2 * wave(time, 147)),
    );
  }
  const isRain = /rain/i.test(prompt);
  let last = 0;
  return wav(seconds, (time) => {
    // Wind is noise without its heights, and it comes and goes.
    last += (noise(time) - last) * (isRain ? 0.5 : 0.04);
    return Math.min(time * 4, (seconds - time) * 4, 1) * last * (isRain ? 0.18 : 0.9 + 0.5 * wave(time, 0.4));
  });
}

/** Four chords, a soft note on every beat. `key`: how many half tones higher. */
export function playMusic(seconds: number, bpm: number, key: number): Buffer {
  const chords = [
    [220, 261.6, 329.6],
    [174.6, 220, 261.6],
    [261.6, 329.6, 392],
    [196, 246.9, 293.7],
  ];
  const beat = 60 / bpm;
  return wav(seconds, (time) => {
    const chord = chords[Math.floor(time / (beat * 4)) % chords.length]!.map(
      (pitch) => pitch * 2 ** (key / 12),
    );
    const since = time % beat;
    const note = chord[Math.floor(time / beat) % 3]! * 2;
    const pad = chord.reduce((sum, pitch) => sum + 0.05 * wave(time, pitch), 0);
    return Math.min(1, seconds - time) * (pad + 0.22 * Math.exp(-since * 5) * wave(time, note));
  });
}
