import { zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { SlidePackage } from './SlidePackage';

test('a small deck that unpacks to more than the memory holds is refused', () => {
  const picture = new Uint8Array(10);
  const film = [new Uint8Array(300_000), { level: 0 }] as const;
  const deck = zipSync({ 'a.png': picture, 'b.png': picture, 'film.mp4': [...film] }).slice();
  const claim = (name: string, size: number) => {
    // The last mention of a file is in the list at the end. Its packed and unpacked size stand before it.
    const at = Buffer.from(deck.buffer).lastIndexOf(name);
    new DataView(deck.buffer).setUint32(at - 26, 200_000, true);
    new DataView(deck.buffer).setUint32(at - 22, size, true);
  };
  claim('film.mp4', 1e9); // no film is unpacked
  claim('a.png', 2e8);
  expect(() => new SlidePackage(deck.buffer)).not.toThrow();
  claim('b.png', 2e8);
  expect(() => new SlidePackage(deck.buffer)).toThrow('too large');
});
