import { type DefaultTreeAdapterMap, parseFragment } from 'parse5';
import { type PageElement, readElements } from '../../../platform/compositor';

/** The caption's own words, kept while an effect shows them in its own way. */
export const OWN_WORDS = 'data-caption-text';

export interface CaptionGroup {
  captionId: string;
  /** Seconds. */
  dataStart: number;
  dataDuration: number;
  words: string;
  element: PageElement;
}

export interface CaptionTarget {
  captionId?: string;
  /** From 0. */
  index?: number;
  /** Seconds. */
  startTime?: number;
}

/** The captions of a composition, in document order. One without an id is called after its place. */
export function parseCaptionGroups(html: string): CaptionGroup[] {
  const elements = readElements(html);
  const ids = new Set(elements.map(({ attributes }) => attributes.id));
  const groups = elements.filter(
    ({ tag, attributes }) => tag === 'div' && hasWord(attributes, 'caption-group'),
  );
  return groups.map((element, index) => {
    const { attributes } = element;
    let captionId = attributes.id || `caption-${index}`;
    while (!attributes.id && ids.has(captionId)) captionId += '-0';
    return {
      captionId,
      dataStart: secondsOf(attributes['data-start']),
      dataDuration: secondsOf(attributes['data-duration']),
      words: attributes[OWN_WORDS] ?? textIn(html, findText(elements, element) ?? element),
      element,
    };
  });
}

/** The part of a caption that holds its words; not one that an effect has brought. */
export function findText(elements: PageElement[], group: PageElement): PageElement | undefined {
  const effects = elements.filter(({ attributes }) => attributes['data-effect-pack-content']);
  return elements.find(
    (element) =>
      hasWord(element.attributes, 'caption-text') &&
      isInside(element, group) &&
      !effects.some((effect) => isInside(element, effect)),
  );
}

export function resolveCaptionTarget(
  groups: CaptionGroup[],
  { captionId, index, startTime }: CaptionTarget,
): { caption: CaptionGroup } | { error: string; availableCaptionIds: string[] } {
  const availableCaptionIds = groups.map((group) => group.captionId);
  if (groups.length === 0) return { error: 'No caption-group clips found.', availableCaptionIds };
  const isAtStart = ({ dataStart }: CaptionGroup) => Math.abs(dataStart - startTime!) <= 0.05 + 1e-9;
  let caption: CaptionGroup | undefined;
  if (captionId) caption = groups.find((group) => group.captionId === captionId);
  else if (index !== undefined) caption = groups[index];
  else if (startTime !== undefined) caption = groups.find(isAtStart);
  const error = 'Caption target not resolved. Use captionId, index, or startTime.';
  return caption ? { caption } : { error, availableCaptionIds };
}

/** A hyphen ends the word too, as in "caption-group-big". */
function hasWord(attributes: Record<string, string>, word: string): boolean {
  return new RegExp(`\\b${word}\\b`, 'i').test(attributes.class ?? '');
}

function isInside({ parent }: PageElement, outer: PageElement): boolean {
  return parent !== undefined && (parent === outer || isInside(parent, outer));
}

function secondsOf(text = ''): number {
  return Number.parseFloat(text) || 0;
}

/** What a viewer reads in an element, whatever effect shows it. */
export function wordsOf(html: string, element: PageElement): string {
  return element.attributes[OWN_WORDS] ?? textIn(html, element);
}

const BLOCK =
  /^(address|article|blockquote|div|dd|dl|dt|figcaption|figure|footer|h[1-6]|header|li|ol|p|pre|section|t[dhr]|ul)$/;
const WIDE = '[\\p{Script=Han}\\u3000-\\u30ff\\uff00-\\uff60]';
/** Of Chinese as of English texts. */
const MARKS = '[“”‘’…—]*';
// First the break: to look back at every letter would take for ever in a long text.
const BREAK_BETWEEN_WIDE = new RegExp(`\\n(?<=${WIDE}${MARKS}\\n)(?=${MARKS}${WIDE})`, 'gu');

/** The text in one line. What stood on lines of its own is parted by a space, as far as the language knows any. */
function textIn(html: string, { content }: PageElement): string {
  if (!content) return '';
  const texts = (node: DefaultTreeAdapterMap['node']): string => {
    if (node.nodeName === 'style' || node.nodeName === 'script') return '';
    if (node.nodeName === 'br') return '\n';
    if ('value' in node) return node.value.replace(/\s+/g, ' ');
    const inside = 'childNodes' in node ? node.childNodes.map(texts).join('') : '';
    return isBlock(node) ? `\n${inside}\n` : inside;
  };
  return texts(parseFragment(html.slice(content.start, content.end)))
    .trim()
    .replace(/\s+/g, (gap) => (gap.includes('\n') ? '\n' : ' '))
    .replace(BREAK_BETWEEN_WIDE, '')
    .replaceAll('\n', ' ');
}

function isBlock(node: DefaultTreeAdapterMap['node']): boolean {
  const style = 'attrs' in node && node.attrs.find(({ name }) => name === 'style')?.value;
  return BLOCK.test(node.nodeName) || /display\s*:\s*(block|flex|grid)/.test(style || '');
}
