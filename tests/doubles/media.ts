import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Two seconds of film with a tone, 160 × 90. */
export const clip = readFileSync(join(import.meta.dirname, 'fixtures/clip.mp4'));

/** A film of this size and length with a tone. It has one colour, such as "red" or "0x00ff00". */
export async function film({
  width = 160,
  height = 90,
  seconds = 2,
  colour = 'blue',
  isSilent = false,
} = {}): Promise<Buffer> {
  const { getFfmpegPath } = await import('../../main/media');
  const file = join(tmpdir(), `film-${randomUUID()}.mp4`);
  // H.264 takes even sides only.
  const size = [width, height].map((side) => Math.ceil(side / 2) * 2).join('x');
  const picture = ['-f', 'lavfi', '-i', `color=${colour}:s=${size}:r=10:d=${seconds}`];
  const sound = isSilent ? [] : ['-f', 'lavfi', '-i', `sine=440:d=${seconds}`];
  const encoding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac'];
  try {
    await promisify(execFile)(await getFfmpegPath(), [
      '-v',
      'error',
      ...picture,
      ...sound,
      ...encoding,
      file,
    ]);
    return await readFile(file);
  } finally {
    await rm(file, { force: true });
  }
}

/** A plain picture whose colour follows from `seed`. `size` is "1024x768"; anything else gives 64 × 64. */
export async function picture(size = '', seed = '', format: 'png' | 'jpeg' = 'png'): Promise<Buffer> {
  // Loaded on use: most tests need no picture.
  const { default: sharp } = await import('sharp');
  const [width = 64, height = 64] = /^\d+x\d+$/.test(size) ? size.split('x').map(Number) : [];
  let hue = 0;
  for (const letter of seed) hue = (hue * 31 + letter.charCodeAt(0)) % 0xffffff;
  const background = { r: hue >> 16, g: (hue >> 8) & 255, b: hue & 255 };
  return sharp({ create: { width, height, channels: 3, background } })
    .toFormat(format)
    .toBuffer();
}

/** A playable WAV: one channel, 16 000 Hz, a quiet tone. */
export function tone(seconds = 1): Buffer {
  return wav(seconds, (time) => 0.09 * Math.sin(time * 440 * 2 * Math.PI));
}

/** The same of any shape: `waveAt` gives the wave, from -1 to 1, at a time in seconds. */
export function wav(seconds: number, waveAt: (time: number) => number): Buffer {
  const rate = 16_000;
  const samples = Math.round(seconds * rate);
  const bytes = Buffer.alloc(44 + samples * 2);
  bytes.write('RIFF', 0);
  bytes.writeUInt32LE(36 + samples * 2, 4);
  bytes.write('WAVEfmt ', 8);
  bytes.writeUInt32LE(16, 16);
  bytes.writeUInt16LE(1, 20);
  bytes.writeUInt16LE(1, 22);
  bytes.writeUInt32LE(rate, 24);
  bytes.writeUInt32LE(rate * 2, 28);
  bytes.writeUInt16LE(2, 32);
  bytes.writeUInt16LE(16, 34);
  bytes.write('data', 36);
  bytes.writeUInt32LE(samples * 2, 40);
  for (let i = 0; i < samples; i++) {
    bytes.writeInt16LE(Math.round(32_767 * Math.min(Math.max(waveAt(i / rate), -1), 1)), 44 + i * 2);
  }
  return bytes;
}

/** A playable MP3 of silence: 44 100 Hz, 32 kbit/s. */
export function silence(seconds = 1): Buffer {
  const [rate, samplesInFrame] = [44_100, 1152];
  const frame = Buffer.alloc(Math.floor((samplesInFrame / 8) * (32_000 / rate)));
  frame.writeUInt32BE(0xff_fb_10_c4);
  return Buffer.concat(Array(Math.round((seconds * rate) / samplesInFrame)).fill(frame));
}
