import { basename } from 'node:path/posix';
import type { Composition } from './Composition';
import { contentOf, type PageElement, readElements, TextEdits } from './pageElements';
import { isWebAddress } from './resolveAddress';
import { replaceStyleUrls } from './styleUrls';

/** Addresses below this belong to the program, not to the workspace. */
export const OWN = '/_film';

export interface ServedPageOptions {
  /** 'film': pictures of videos are set from outside. 'live': the elements play. */
  media: 'film' | 'live';
  composition: Composition | undefined;
  /** File names of the carried GSAP copy. */
  gsapFiles: ReadonlySet<string>;
  /** The address under which the server hands out what the page names; undefined: as it stands. */
  served(address: string): string | undefined;
  /** Tells this page from another one of the same run. */
  ticket: string;
}

/** The page as the browser gets it: with the runtime, a gate before its first script, and readable addresses. */
export function servedPage(text: string, options: ServedPageOptions): string {
  const edits = new TextEdits();
  const elements = readElements(text);
  edits.insert(headStart(text, elements), `<script src="${OWN}/runtime/${options.ticket}"></script>`);
  const media = new Map(
    options.composition?.media.map(({ element }, index) => [element.startTag.start, index]),
  );
  for (const element of elements) {
    const index = media.get(element.startTag.start);
    if (index !== undefined) edits.addAttribute(element, `data-film-media="${index}"`);
    const playsNothing = options.media === 'film' && isMediaSource(element);
    if (playsNothing) for (const name of ['src', 'autoplay', 'preload']) dropAttribute(edits, element, name);
    else if (element.tag !== 'base') rewriteAddresses(edits, element, options);
    if (element.tag === 'img') dropAttribute(edits, element, 'loading');
    // Every address counts from the page: so it is for whoever looks for the files, too.
    if (element.tag === 'base') dropAttribute(edits, element, 'href');
    if (element.tag === 'style') {
      const css = contentOf(element, text);
      if (element.content) edits.replace(element.content, rewriteStyle(css, options));
    }
  }
  // GSAP itself measures nothing, and often stands before the stylesheets.
  const script = elements.find(
    ({ tag, attributes }) => tag === 'script' && !gsapFile(attributes.src ?? '', options.gsapFiles),
  );
  if (script) {
    // Inline scripts wait for the stylesheets before them, so the declared fonts are known here; the second
    // script is answered once they are loaded. No script of the page then measures text in a substitute font.
    const gate = `<script>__film.loadFonts()</script><script src="${OWN}/gate/${options.ticket}"></script>`;
    edits.insert(script.startTag.start, gate);
  }
  return edits.apply(text);
}

function isMediaSource({ tag, parent }: PageElement): boolean {
  return tag === 'video' || tag === 'audio' || (tag === 'source' && parent?.tag !== 'picture');
}

function headStart(text: string, elements: PageElement[]): number {
  const outer = elements.find(({ tag }) => tag === 'head') ?? elements.find(({ tag }) => tag === 'html');
  // Nothing may stand before the document type, or the browser lays the page out as one of the last century.
  return outer ? outer.startTag.end : (/^(\s|<!--[\s\S]*?-->)*<!doctype[^>]*>/i.exec(text)?.[0].length ?? 0);
}

function dropAttribute(edits: TextEdits, element: PageElement, name: string): void {
  const span = element.attributeSpans[name];
  if (span) edits.replace(span, '');
}

function rewriteAddresses(edits: TextEdits, element: PageElement, options: ServedPageOptions): void {
  const { tag, attributes, attributeSpans } = element;
  const change = (name: string, value: string): void => {
    const span = attributeSpans[name];
    if (!span || value === attributes[name]) return;
    edits.replace(span, `${name}="${value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"`);
  };
  for (const name of ['src', 'href', 'xlink:href', 'poster', 'data']) {
    const address = attributes[name];
    if (!address || tag === 'a' || (name === 'data' && tag !== 'object')) continue;
    // Only catalog fonts may be used, so stylesheets of the web stay there.
    if (tag === 'link' && isWebAddress(address)) continue;
    const gsap = tag === 'script' ? gsapFile(address, options.gsapFiles) : undefined;
    change(name, gsap ? `${OWN}/gsap/${gsap}` : (options.served(address) ?? address));
    if (gsap) for (const check of ['integrity', 'crossorigin']) dropAttribute(edits, element, check);
  }
  if (attributes.srcset) {
    const sources = attributes.srcset.split(/,\s+/).map((source) => {
      const [address = '', ...size] = source.trim().split(/\s+/);
      return [options.served(address) ?? address, ...size].join(' ');
    });
    change('srcset', sources.join(', '));
  }
  if (attributes.style) change('style', rewriteStyle(attributes.style, options));
}

function rewriteStyle(css: string, { served }: ServedPageOptions): string {
  return replaceStyleUrls(css, (address, isPicture) =>
    isPicture || !isWebAddress(address) ? served(address) : undefined,
  );
}

/** The carried file that answers a script's address: GSAP comes with the program, not from the network. */
export function gsapFile(address: string, files: ReadonlySet<string>): string | undefined {
  const name = basename(address.replace(/[?#].*$/s, ''));
  // Some servers give the main file for the package's name alone: "…/npm/gsap@3".
  const short = name.replace(/^gsap(@[\w.-]*)?$/, 'gsap.js').replace(/(\.min)?\.js$/, '.min.js');
  return files.has(short) ? short : undefined;
}
