import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** Two seconds of film with a tone, 160 × 90. */
export const clip = readFileSync(join(import.meta.dirname, 'fixtures/clip.mp4'));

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
  const rate = 16_000;
  const samples = Math.round(seconds * rate);
  const wav = Buffer.alloc(44 + samples * 2);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(36 + samples * 2, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(rate, 24);
  wav.writeUInt32LE(rate * 2, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(samples * 2, 40);
  for (let i = 0; i < samples; i++)
    wav.writeInt16LE(Math.round(3000 * Math.sin((i * 440 * 2 * Math.PI) / rate)), 44 + i * 2);
  return wav;
}
