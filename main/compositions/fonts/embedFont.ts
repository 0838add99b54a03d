import { readFile } from 'node:fs/promises';

/** Cutting a font takes a while, and the same words are shown again and again. */
const embedded = new Map<string, Promise<string>>();

/** The address of a font that holds no more than the characters of a text; the font itself is in the address. */
export function embedFont(file: string, text: string): Promise<string> {
  const characters = [...new Set(text)].sort().join('');
  const key = `${file}\n${characters}`;
  const known = embedded.get(key);
  if (known) return known;
  const address = cutFont(file, characters);
  embedded.set(key, address);
  address.catch(() => embedded.delete(key));
  return address;
}

async function cutFont(file: string, characters: string): Promise<string> {
  const { default: subsetFont } = await import('subset-font');
  const font = await subsetFont(await readFile(file), characters, { targetFormat: 'woff2' });
  return `data:font/woff2;base64,${font.toString('base64')}`;
}
