import { type DefaultTreeAdapterMap, parse } from 'parse5';

type Node = DefaultTreeAdapterMap['node'];

/** Offsets in the page's text, the end not included. */
export interface Span {
  start: number;
  end: number;
}

/** An element as the page's text spells it. */
export interface PageElement {
  tag: string;
  attributes: Record<string, string>;
  /** Where the text spells an attribute, its name and quotes included. */
  attributeSpans: Record<string, Span>;
  startTag: Span;
  /** Between the tags; undefined for an element without an end tag. */
  content?: Span;
  parent?: PageElement;
}

export interface ReadOptions {
  /** Look inside `template` elements too. */
  insideTemplates?: boolean;
}

/** Every element that the text spells out, in document order. Elements that the parser adds itself are left out. */
export function readElements(text: string, options: ReadOptions = {}): PageElement[] {
  const elements: PageElement[] = [];
  const visit = (node: Node, parent: PageElement | undefined): void => {
    let here = parent;
    if ('tagName' in node && node.sourceCodeLocation?.startTag) {
      const { startTag, endTag, attrs = {} } = node.sourceCodeLocation;
      here = {
        tag: node.tagName,
        // parse5 keeps the prefix of attributes such as xlink:href apart.
        attributes: Object.fromEntries(
          node.attrs.map(({ prefix, name, value }) => [prefix ? `${prefix}:${name}` : name, value]),
        ),
        attributeSpans: Object.fromEntries(Object.entries(attrs).map(([name, at]) => [name, spanOf(at)])),
        startTag: spanOf(startTag),
        content: endTag && { start: startTag.endOffset, end: endTag.startOffset },
        parent,
      };
      elements.push(here);
    }
    if ('content' in node && options.insideTemplates) visit(node.content, here);
    if ('childNodes' in node) for (const child of node.childNodes) visit(child, here);
  };
  visit(parse(text, { sourceCodeLocationInfo: true }), undefined);
  return elements;
}

function spanOf(location: { startOffset: number; endOffset: number }): Span {
  return { start: location.startOffset, end: location.endOffset };
}

export function hasClass(element: PageElement, name: string): boolean {
  return (element.attributes.class ?? '').split(/\s+/).includes(name);
}

export function contentOf(element: PageElement, text: string): string {
  return element.content ? text.slice(element.content.start, element.content.end) : '';
}

/** The page inside a lone top-level `template`, as older sub-pages are wrapped; undefined for any other page. */
export function insideLoneTemplate(text: string): Span | undefined {
  const outer = readElements(text).filter(
    ({ tag, parent }) => !['html', 'head', 'body', 'meta', 'title'].includes(tag) && !isInsideHead(parent),
  );
  const [only] = outer;
  return outer.length === 1 && only?.tag === 'template' ? only.content : undefined;
}

function isInsideHead(element: PageElement | undefined): boolean {
  return element !== undefined && (element.tag === 'head' || isInsideHead(element.parent));
}

/** Replacements in one text, collected in any order. */
export class TextEdits {
  private readonly edits: (Span & { text: string })[] = [];

  replace(span: Span, text: string): void {
    this.edits.push({ ...span, text });
  }

  insert(at: number, text: string): void {
    this.replace({ start: at, end: at }, text);
  }

  /** Puts an attribute, as the page's text spells it, behind the element's name. */
  addAttribute({ tag, startTag }: PageElement, attribute: string): void {
    this.insert(startTag.start + 1 + tag.length, ` ${attribute}`);
  }

  apply(original: string): string {
    let result = '';
    let done = 0;
    for (const edit of this.edits.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
      // Inside a part that is replaced as a whole there is nothing left to change.
      if (edit.start < done) continue;
      result += original.slice(done, edit.start) + edit.text;
      done = edit.end;
    }
    return result + original.slice(done);
  }
}
