import type PptxGenJS from 'pptxgenjs';
import { isRightToLeft } from '../../../common/text';

/** One section of the outline that becomes a slide. */
export interface DeckSection {
  title: string;
  /** The points on the slide. */
  slideContent: string[];
  /** What is said to it. It stands in the notes alone. */
  narration: string;
}

/** Berry and cream. Text on each ground has at least the contrast that small letters need. */
export const DECK_PALETTE = {
  primary: '5B2138',
  secondary: '9A4C5E',
  accent: 'EBC0AE',
  ink: '2B1B22',
  muted: '7A616B',
  white: 'FFFFFF',
  cream: 'F8F2E9',
};

const FONTS = { title: 'Georgia', body: 'Calibri', label: 'Consolas' };

/** Inches, on a slide of 10 by 5.625. */
export const LEFT = 0.5;
export const WIDTH = 10;
export const HEIGHT = 5.625;

type Colour = keyof typeof DECK_PALETTE;
export type Box = [x: number, y: number, w: number, h: number];

const placed = ([x, y, w, h]: Box) => ({ x, y, w, h });

/** Writes a text in one of the three fonts; on longer ones `fit: 'shrink'` keeps it inside its box. */
export function write(
  slide: PptxGenJS.Slide,
  text: string | PptxGenJS.TextProps[],
  box: Box,
  [font, size, colour]: [font: keyof typeof FONTS, size: number, colour: Colour],
  style: PptxGenJS.TextPropsOptions = {},
): void {
  const face = { fontFace: FONTS[font], fontSize: size, color: DECK_PALETTE[colour] };
  const whole = { ...placed(box), ...face, margin: 0, lang: 'zh-CN', ...style };
  if (typeof text === 'string') return void slide.addText(text, { ...whole, ...inItsDirection(text, style) });
  const paragraphs = text.map((paragraph) => ({
    ...paragraph,
    options: { ...paragraph.options, ...inItsDirection(paragraph.text ?? '', style) },
  }));
  slide.addText(paragraphs, whole);
}

/** Arabic and Hebrew begin at the right. */
export function inItsDirection(text: string, { align }: PptxGenJS.TextPropsOptions = {}) {
  if (!isRightToLeft(text)) return {};
  return { rtlMode: true, align: align === 'center' ? align : ('right' as const) };
}

/** Draws a filled shape without an outline. */
export function draw(
  slide: PptxGenJS.Slide,
  shape: 'rect' | 'roundRect' | 'ellipse',
  box: Box,
  colour: Colour,
  style: PptxGenJS.ShapeProps = {},
): void {
  const color = DECK_PALETTE[colour];
  slide.addShape(shape, { ...placed(box), fill: { color }, line: { color, transparency: 100 }, ...style });
}

/** A new one for each shape: the writer changes what it is given. */
export function pptSoftShadow(): PptxGenJS.ShadowProps {
  return { type: 'outer', color: '000000', blur: 2, offset: 1, angle: 45, opacity: 0.12 };
}

/** The text without the signs that no deck may hold. */
export function readable(text: string): string {
  return text.replace(/[^\P{Cc}\n\t]+/gu, ' ').trim();
}

/** At most so many letters, without the signs that no slide may hold: with one of them the whole deck does not open. */
export function shorten(text: string, most: number): string {
  const letters = [...text.replace(/[\p{Cc}\s]+/gu, ' ').trim()];
  return letters.length <= most
    ? letters.join('')
    : `${letters
        .slice(0, most - 1)
        .join('')
        .trimEnd()}…`;
}
