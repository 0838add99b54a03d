import { findRoot } from '../composition/Composition';
import { contentOf, insideLoneTemplate, type PageElement, readElements } from '../composition/pageElements';
import { readSubPage } from '../composition/readPage';
import type { Workspace } from '../composition/Workspace';
import type { UsableFiles } from '../files/UsableFiles';
import { messageOf } from '../Problem';

/** A page as the rules see it. */
export interface LintedPage {
  workspace: Workspace;
  text: string;
  elements: PageElement[];
  root: PageElement | undefined;
  /** The element that wraps the whole page, if there is one. */
  template: PageElement | undefined;
  scripts: InlineScript[];
  subPages: SubPage[];
  /** The text of fonts/font-face.css, if the workspace has it. */
  fontFaces: string | undefined;
  /** File names of the carried GSAP copy. */
  gsapFiles: ReadonlySet<string>;
  files: UsableFiles;
  /** Fires when files of the web are no longer waited for. */
  fetching: AbortSignal;
}

/** What an element takes from another file, or why it cannot. */
export interface SubPage {
  address: string;
  host: PageElement;
  text: string;
  problem?: string;
}

export interface InlineScript {
  element: PageElement;
  code: string;
  /** Where the code begins in the page. */
  start: number;
  isModule: boolean;
}

export async function lintedPage({
  text,
  ...facts
}: Pick<
  LintedPage,
  'workspace' | 'text' | 'fontFaces' | 'gsapFiles' | 'files' | 'fetching'
>): Promise<LintedPage> {
  const isWrapped = insideLoneTemplate(text) !== undefined;
  const elements = readElements(text, { insideTemplates: isWrapped });
  const subPages = elements.map((element) => readSubPageOf(element, facts.workspace));
  return {
    ...facts,
    text,
    elements,
    root: findRoot(elements),
    template: isWrapped ? elements.find(({ tag }) => tag === 'template') : undefined,
    scripts: elements.flatMap((element) => inlineScript(element, text)),
    subPages: (await Promise.all(subPages)).filter((page) => page !== undefined),
  };
}

async function readSubPageOf(host: PageElement, workspace: Workspace): Promise<SubPage | undefined> {
  const address = host.attributes['data-composition-src'];
  if (!address || !host.content) return undefined;
  try {
    return { address, host, text: await readSubPage(workspace, address) };
  } catch (error) {
    return { address, host, text: '', problem: messageOf(error) };
  }
}

function inlineScript(element: PageElement, text: string): InlineScript[] {
  const { tag, attributes, content } = element;
  const type = (attributes.type ?? '').toLowerCase();
  const isModule = type === 'module';
  const isCode = isModule || type === '' || /(java|ecma)script$/.test(type);
  if (tag !== 'script' || !isCode || !content || attributes.src !== undefined) return [];
  return [{ element, code: contentOf(element, text), start: content.start, isModule }];
}

export interface StyleText {
  css: string;
  /** Where it begins in the page. */
  start: number;
  /** The element that holds it: a `style`, or one with a `style` attribute. */
  element: PageElement;
}

/** The styles that stand in the page itself. */
export function ownStyles({ elements, text }: Pick<LintedPage, 'elements' | 'text'>): StyleText[] {
  return elements.flatMap((element) => {
    const { tag, attributes, attributeSpans, content, startTag } = element;
    const css = attributes.style;
    const start = attributeSpans.style?.start ?? startTag.start;
    return [
      ...(css ? [{ css, start, element }] : []),
      ...(tag === 'style' && content
        ? [{ css: contentOf(element, text), start: content.start, element }]
        : []),
    ];
  });
}

/** The text with blanks in place of what matches: all positions stay. */
export function blankOut(text: string, pattern: RegExp): string {
  return text.replace(pattern, (part) => ' '.repeat(part.length));
}
