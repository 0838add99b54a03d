import { mediaAddressPattern } from '../mediaAddresses';

const ADDRESS = mediaAddressPattern('asset');
const PICTURE = /\.(?:png|jpe?g|webp|gif|avif)$/i;

/** A prompt without the addresses that stand in it: no model can open them. The pictures among them go along instead. */
export function splitPrompt(prompt: string): { words: string; pictures: string[] } {
  const urls = prompt.match(ADDRESS) ?? [];
  if (urls.length === 0) return { words: prompt, pictures: [] };
  const words = prompt
    .replace(ADDRESS, '')
    // What stood around them.
    .replace(/!?\[([^\]\n]*)\]\(<?>?\)/g, '$1')
    .replace(/\(\s*\)|（\s*）|<>|""|“”|``/g, '')
    .replace(/[^\S\n]+(?=[\s,.;，。；、]|$)/g, '')
    .trim();
  return { words, pictures: [...new Set(urls)].filter((url) => PICTURE.test(url)) };
}
