import { readFile } from 'node:fs/promises';
import { gsapFiles } from '../assets';
import { contentOf, type PageElement, readElements } from './pageElements';
import { resolveAddress } from './resolveAddress';
import { gsapFile } from './servedPage';
import type { Workspace } from './Workspace';

/** The styles and scripts of a page's own, in it and in files of its workspace. */
export interface PageCode {
  styles: string[];
  scripts: string[];
}

export async function readCode(workspace: Workspace, page: string): Promise<PageCode> {
  const elements = readElements(page);
  const read = async (
    tag: string,
    linked: (element: PageElement) => string | undefined,
  ): Promise<string[]> => {
    const inside = elements
      .filter((element) => element.tag === tag)
      .map((element) => contentOf(element, page));
    const places = elements.map((element) => resolveAddress(workspace, linked(element) ?? ''));
    const files = places.flatMap((place) => (place.kind === 'file' ? place.file : []));
    return [...inside, ...(await Promise.all(files.map((file) => readFile(file, 'utf8'))))];
  };
  return {
    styles: await read('style', (element) => (isStylesheet(element) ? element.attributes.href : undefined)),
    scripts: await read('script', ({ tag, attributes: { src = '' } }) =>
      tag === 'script' && !gsapFile(src, gsapFiles()) ? src : undefined,
    ),
  };
}

function isStylesheet({ tag, attributes }: PageElement): boolean {
  return tag === 'link' && /(^|\s)stylesheet(\s|$)/i.test(attributes.rel ?? '');
}
