import { findRoot } from '../composition/Composition';
import { contentOf, insideLoneTemplate, type PageElement, readElements } from '../composition/pageElements';
import type { Workspace } from '../composition/Workspace';

/** A page as the rules see it. */
export interface LintedPage {
  workspace: Workspace;
  text: string;
  elements: PageElement[];
  root: PageElement | undefined;
  /** The element that wraps the whole page, if there is one. */
  template: PageElement | undefined;
  scripts: InlineScript[];
  /** The text of fonts/font-face.css, if the workspace has it. */
  fontFaces: string | undefined;
  /** File names of the carried GSAP copy. */
  gsapFiles: ReadonlySet<string>;
}

export interface InlineScript {
  element: PageElement;
  code: string;
  /** Where the code begins in the page. */
  start: number;
  isModule: boolean;
}

export function lintedPage({
  text,
  ...facts
}: Pick<LintedPage, 'workspace' | 'text' | 'fontFaces' | 'gsapFiles'>): LintedPage {
  const isWrapped = insideLoneTemplate(text) !== undefined;
  const elements = readElements(text, { insideTemplates: isWrapped });
  return {
    ...facts,
    text,
    elements,
    root: findRoot(elements),
    template: isWrapped ? elements.find(({ tag }) => tag === 'template') : undefined,
    scripts: elements.flatMap((element) => inlineScript(element, text)),
  };
}

function inlineScript(element: PageElement, text: string): InlineScript[] {
  const { tag, attributes, content } = element;
  const type = (attributes.type ?? '').toLowerCase();
  const isModule = type === 'module';
  const isCode = isModule || type === '' || /(java|ecma)script$/.test(type);
  if (tag !== 'script' || !isCode || !content || attributes.src !== undefined) return [];
  return [{ element, code: contentOf(element, text), start: content.start, isModule }];
}

/** The text with blanks in place of what matches: all positions stay. */
export function blankOut(text: string, pattern: RegExp): string {
  return text.replace(pattern, (part) => ' '.repeat(part.length));
}
