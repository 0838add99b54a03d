import { Problem } from '../Problem';
import { contentOf, hasClass, type PageElement, readElements } from './pageElements';
import { stylePictures } from './styleUrls';
import { type ElementReader, type FilmSpan, readNumber, spanOnFilm } from './times';

/** A `video` or `audio` element and when it plays. */
export interface Media {
  kind: 'video' | 'audio';
  element: PageElement;
  address: string;
  span: FilmSpan;
  /** Where in the file it begins, in seconds. */
  sourceStart: number;
  loop: boolean;
  muted: boolean;
  volume: number;
}

/** What a page says about its film. */
export interface Composition {
  id: string;
  width: number;
  height: number;
  start: number;
  duration: number;
  clips: PageElement[];
  media: Media[];
  /** Addresses of the pictures and scripts that the page names. */
  files: string[];
}

const textReader: ElementReader<PageElement> = {
  attribute: (element, name) => element.attributes[name],
  parent: (element) => element.parent,
};

export function findRoot(elements: PageElement[]): PageElement | undefined {
  return (
    elements.find(({ attributes }) => attributes['data-composition-id']) ??
    elements.find(({ tag, attributes }) => tag === 'div' && attributes.id === 'root')
  );
}

export function isClip(element: PageElement): boolean {
  return hasClass(element, 'clip') && element.attributes.id !== undefined;
}

export function isMedia({ tag }: PageElement): boolean {
  return tag === 'video' || tag === 'audio';
}

/** The film's length: what the root says, else the end of the latest clip; 0 when neither tells. */
export function filmDuration(root: PageElement, elements: PageElement[]): number {
  const own = readNumber(root.attributes['data-duration']);
  if (own !== undefined && own > 0) return own;
  const start = readNumber(root.attributes['data-start']) ?? 0;
  return Math.max(0, ...elements.map((element) => (spanOnFilm(element, textReader).end ?? start) - start));
}

/** Reads a page whose sub-pages are in place. Undefined when it has no root element. */
export function readComposition(text: string): Composition | undefined {
  const elements = readElements(text);
  const root = findRoot(elements);
  if (!root) return undefined;
  return {
    id: root.attributes['data-composition-id'] || 'default',
    width: readNumber(root.attributes['data-width']) ?? 0,
    height: readNumber(root.attributes['data-height']) ?? 0,
    start: readNumber(root.attributes['data-start']) ?? 0,
    duration: filmDuration(root, elements),
    clips: elements.filter(isClip),
    media: elements.filter(isMedia).flatMap((element) => readMedia(element, elements)),
    files: elements.flatMap((element) => namedFiles(element, text)),
  };
}

/** What a film can be made of: it has a root, a length and a size in whole pixels. */
export function filmable(composition: Composition | undefined): Composition {
  if (!composition) {
    throw new Problem('The page has no root: give one element the attribute data-composition-id');
  }
  if (!(composition.duration > 0)) {
    throw new Problem('The film has no length: give the root element data-duration in seconds');
  }
  if (!(composition.width > 0 && composition.height > 0)) {
    throw new Problem('The film has no size: give the root element data-width and data-height in pixels');
  }
  return { ...composition, width: Math.round(composition.width), height: Math.round(composition.height) };
}

/** Addresses of the pictures and scripts that an element names. */
export function namedFiles(element: PageElement, text: string): string[] {
  const css = element.tag === 'style' ? contentOf(element, text) : (element.attributes.style ?? '');
  return [ownFile(element), ...stylePictures(css)].filter(Boolean);
}

/** The picture or script that an element stands for; empty for other elements. */
export function ownFile({ tag, attributes }: PageElement): string {
  const isNamed = tag === 'img' || tag === 'script';
  // "image" is a picture inside a drawing.
  const own = tag === 'image' ? (attributes.href ?? attributes['xlink:href']) : isNamed && attributes.src;
  return (own || '').trim();
}

export function readMedia(element: PageElement, elements: PageElement[]): Media[] {
  const { attributes } = element;
  const address = mediaAddress(element, elements);
  if (!address) return [];
  return [
    {
      kind: element.tag === 'audio' ? 'audio' : 'video',
      element,
      address,
      span: spanOnFilm(element, textReader),
      sourceStart: Math.max(0, readNumber(attributes['data-source-start']) ?? 0),
      loop: attributes.loop !== undefined,
      muted: attributes.muted !== undefined,
      volume: Math.min(1, Math.max(0, readNumber(attributes['data-volume']) ?? 1)),
    },
  ];
}

/** The file of a media element: its own `src` or that of its first `source`. */
export function mediaAddress(element: PageElement, elements: PageElement[]): string {
  const source = elements.find((inner) => inner.tag === 'source' && inner.parent === element);
  return (element.attributes.src ?? source?.attributes.src ?? '').trim();
}
