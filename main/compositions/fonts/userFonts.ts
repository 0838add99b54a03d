import { createWriteStream } from 'node:fs';
import { access, readdir, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { openPromise } from 'yauzl';
import { replaceFolder } from '../../../platform/files';
import { getAppDir } from '../../folders';
import { NonsenseAnswer, request, saveBody } from '../../remote';
import { FontCatalogError } from './FontCatalogError';

// Fonts with all their characters, fetched one by one: a folder for each, with a file for each weight.

/** A connection that has gone silent must not keep anybody waiting for ever. */
export const FONT_DOWNLOAD_MS = 10 * 60_000;

export function getUserFontsDir(): string {
  return join(getAppDir(), 'fonts');
}

/** Whether an id names a folder, and none but its own. */
export function isFolderName(fontId: string): boolean {
  return !/^\.*$|[/\\]/.test(fontId);
}

function folderOf(fontId: string): string | undefined {
  return isFolderName(fontId) ? join(getUserFontsDir(), fontId) : undefined;
}

export async function findFullFont(fontId: string, weight: number): Promise<string | undefined> {
  const folder = folderOf(fontId);
  if (!folder || !Number.isInteger(weight)) return undefined;
  const file = join(folder, `${weight}.woff2`);
  return access(file).then(
    () => file,
    () => undefined,
  );
}

export async function isFullFontInstalled(fontId: string): Promise<boolean> {
  const folder = folderOf(fontId);
  const names = folder ? await readdir(folder).catch(() => []) : [];
  return names.some((name) => name.endsWith('.woff2'));
}

/** Fetches the ZIP archive of a font; answers its folder. A file whose name tells no weight has `usualWeight`. */
export async function downloadFullFont(
  fontId: string,
  address: string,
  usualWeight: number,
): Promise<string> {
  const target = folderOf(fontId);
  if (!target) throw new FontCatalogError('NOT_FOUND', `No full font package for ${fontId}`);
  const response = await request(address, { within: FONT_DOWNLOAD_MS });
  if (!response.ok) throw new FontCatalogError('DOWNLOAD_FAILED', `HTTP ${response.status}`);
  await replaceFolder(target, async (folder) => {
    const archive = join(folder, 'full.zip');
    await saveBody(response, archive);
    const count = await unpackFonts(archive, folder, usualWeight);
    if (count === 0) {
      throw new FontCatalogError('DOWNLOAD_FAILED', `No .woff2 files found in package for ${fontId}`);
    }
    await rm(archive);
  });
  return target;
}

async function unpackFonts(archive: string, folder: string, usualWeight: number): Promise<number> {
  const zip = await openPromise(archive).catch((cause) => {
    throw new NonsenseAnswer('The answer is no ZIP archive', { cause });
  });
  let count = 0;
  for await (const entry of zip.eachEntry()) {
    // Folders in the archive are ignored, so no entry can lead out of ours.
    const name = basename(entry.fileName);
    if (entry.fileName.endsWith('/') || extname(name).toLowerCase() !== '.woff2') continue;
    const weight = weightFromFontFileName(name) ?? usualWeight;
    const file = createWriteStream(join(folder, `${weight}.woff2`));
    await pipeline(await zip.openReadStreamPromise(entry), file);
    count++;
  }
  return count;
}

/** Longer words come before those that they contain. */
const FONT_WEIGHT_KEYWORDS: [word: string, weight: number][] = [
  ['thin', 100],
  ['extralight', 200],
  ['ultralight', 200],
  ['light', 300],
  ['regular', 400],
  ['normal', 400],
  ['book', 400],
  ['medium', 500],
  ['semibold', 600],
  ['demibold', 600],
  ['extrabold', 800],
  ['ultrabold', 800],
  ['bold', 700],
  ['heavy', 900],
  ['black', 900],
];

/** "Font-Bold.woff2" is 700, "Font_300.woff2" is 300. */
export function weightFromFontFileName(fileName: string): number | undefined {
  const name = fileName.slice(0, fileName.length - extname(fileName).length).toLowerCase();
  const [, number] = /(?:^|[-_])([1-9]00)(?=[-_.]|$)/.exec(name) ?? [];
  return number ? Number(number) : FONT_WEIGHT_KEYWORDS.find(([word]) => name.includes(word))?.[1];
}
