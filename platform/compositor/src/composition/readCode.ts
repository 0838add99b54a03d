import { readFile } from 'node:fs/promises';
import { posix } from 'node:path';
import { gsapFiles } from '../assets';
import { contentOf, type PageElement, readElements } from './pageElements';
import { resolveAddress } from './resolveAddress';
import { gsapFile } from './servedPage';
import { importedSheets } from './styleUrls';
import type { Workspace } from './Workspace';

/** The styles and scripts of a page's own, in it and in files of its workspace. */
export interface PageCode {
  styles: string[];
  scripts: string[];
}

export async function readCode(workspace: Workspace, page: string): Promise<PageCode> {
  const elements = readElements(page);
  const sheets = await Promise.all(elements.map((element) => readSheets(workspace, element, page)));
  const scripts = elements.filter(({ tag }) => tag === 'script');
  const places = scripts.map(({ attributes: { src = '' } }) =>
    resolveAddress(workspace, gsapFile(src, gsapFiles()) ? '' : src),
  );
  const files = places.flatMap((place) => (place.kind === 'file' ? place.file : []));
  return {
    styles: sheets.flat().map(({ css }) => css),
    scripts: [
      ...scripts.map((script) => contentOf(script, page)),
      ...(await Promise.all(files.map((file) => readFile(file, 'utf8')))),
    ],
  };
}

export interface Sheet {
  css: string;
  /** The address of its file; empty for one that stands in the page. */
  address: string;
}

/** The sheets that an element brings along: its own text or file, and all that these take in. */
export async function readSheets(workspace: Workspace, element: PageElement, page: string): Promise<Sheet[]> {
  const sheets: Sheet[] = [];
  const known = new Set<string>();
  const add = async (sheet: Sheet): Promise<void> => {
    sheets.push(sheet);
    for (const address of importedSheets(sheet.css)) await read(fromSheet(sheet, address));
  };
  const read = async (address: string): Promise<void> => {
    const place = resolveAddress(workspace, address);
    if (place.kind !== 'file' || known.has(place.file)) return;
    known.add(place.file);
    await add({ css: await readFile(place.file, 'utf8'), address });
  };
  if (element.tag === 'style') await add({ css: contentOf(element, page), address: '' });
  if (isStylesheet(element)) await read(element.attributes.href ?? '');
  return sheets;
}

/** An address in a sheet as the page would spell it. */
export function fromSheet(sheet: Sheet, address: string): string {
  const isWhole = !sheet.address || /^\s*([a-z][a-z0-9+.-]*:|[/\\#])/i.test(address);
  return isWhole ? address : posix.join(posix.dirname(sheet.address.replace(/[?#].*$/s, '')), address.trim());
}

function isStylesheet({ tag, attributes }: PageElement): boolean {
  return tag === 'link' && /(^|\s)stylesheet(\s|$)/i.test(attributes.rel ?? '');
}
