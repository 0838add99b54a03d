import { open } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { pictureTypeOf } from './talkPictures';

const ENDINGS: Readonly<Record<string, string>> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/webp': '.webp',
  'image/gif': '.gif',
};

/**
 * What a picture is called outside of its project. Gateways send JPEGs where PNGs were ordered, and films' pages and
 * retries know these by their first name; other programs refuse them under it.
 */
export async function trueNameOf(file: string): Promise<string> {
  const [name, ending] = [basename(file), extname(file)];
  if (!/^\.(png|jpe?g)$/i.test(ending)) return name;
  const handle = await open(file);
  try {
    const { buffer } = await handle.read(Buffer.alloc(12), 0, 12, 0);
    const found = ENDINGS[pictureTypeOf(buffer) ?? ''];
    const isRight = !found || found === ending.toLowerCase().replace('jpeg', 'jpg');
    return isRight ? name : name.slice(0, -ending.length) + found;
  } finally {
    await handle.close();
  }
}
