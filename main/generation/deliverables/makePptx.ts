/*
 * Lays out a script as a PowerPoint deck and returns its bytes; writing the file is left to the
 * caller. `makePptx` sets up the deck and its size, then `fillSlide` draws one slide per section,
 * from the accent bar down to the narration box. Places are given for a wide slide and pass
 * through `at`, which scales them to the chosen layout, while font sizes stay the same.
 */
import type PptxGenJS from 'pptxgenjs';
import type { DeliverableScript, DeliverableSection } from '../../../common/generation';
import { isRightToLeft } from '../../../common/text';
import { sectionTitle } from './parseScript';

// In inches.
const WIDE = { name: 'LAYOUT_WIDE', width: 13.333, height: 7.5 };
const PORTRAIT = { name: 'LAYOUT_9X16', width: 5.625, height: 10 };

/**
 * Colours are hex digits without a "#", as the library expects them.
 */
const BACKGROUND = '0f172a';
const ACCENT = '6366f1';
const NOTE_BOX = '111827';
const TEXT = 'f8fafc';
const MUTED = 'cbd5e1';

/** A deck with a slide for each section of the script. */
export async function makePptx(script: DeliverableScript, isPortrait: boolean): Promise<Uint8Array> {
  // Large, and hardly ever needed.
  const { default: Presentation } = await import('pptxgenjs');
  const deck = new Presentation();
  deck.author = 'Tessaloom';
  deck.company = 'Tessaloom';
  deck.title = script.title;
  deck.subject = script.title;
  deck.theme = { headFontFace: 'Aptos Display', bodyFontFace: 'Aptos' };
  const layout = isPortrait ? PORTRAIT : WIDE;
  // The library knows the wide layout by name; the portrait one must be defined before `layout`
  // can refer to it.
  if (isPortrait) deck.defineLayout(layout);
  deck.layout = layout.name;

  // The places are those of a wide slide; a portrait one has them in the same proportions.
  const at = (x: number, y: number, w: number, h: number) => ({
    x: (x * layout.width) / WIDE.width,
    y: (y * layout.height) / WIDE.height,
    w: (w * layout.width) / WIDE.width,
    h: (h * layout.height) / WIDE.height,
  });
  for (const [index, section] of script.sections.entries()) {
    fillSlide(deck.addSlide(), at, script.title, section, index);
  }
  // With `nodebuffer` the result is a Node.js Buffer, which is a Uint8Array; the cast narrows the
  // library's broader return type.
  return (await deck.write({ outputType: 'nodebuffer' })) as Uint8Array;
}

function fillSlide(
  slide: PptxGenJS.Slide,
  at: (x: number, y: number, w: number, h: number) => PptxGenJS.PositionProps,
  scriptTitle: string,
  { title, narration, slideContent }: DeliverableSection,
  index: number,
): void {
  // Spread last into the options; for other texts it adds nothing, which leaves the library's own
  // direction and alignment.
  const directed = (text: string) => (isRightToLeft(text) ? { rtlMode: true, align: 'right' as const } : {});
  const filled = (color: string) => ({ fill: { color }, line: { color, transparency: 100 } });
  slide.background = { color: BACKGROUND };
  // On a portrait slide x becomes 0.5 × 5.625 / 13.333, about 0.21, and the height 5.9 × 10 / 7.5,
  // about 7.87.
  slide.addShape('rect', { ...at(0.5, 0.45, 0.18, 5.9), ...filled(ACCENT) });
  slide.addText(printable(scriptTitle), {
    ...at(0.9, 0.45, 11.8, 0.4),
    fontFace: 'Aptos',
    fontSize: 12,
    color: MUTED,
    bold: false,
    margin: 0,
    ...directed(scriptTitle),
  });
  // Trimming comes after cleaning, so a title of nothing but control characters also falls back to
  // "Section 1" and so on.
  slide.addText(printable(title).trim() || sectionTitle(index), {
    ...at(0.9, 0.9, 11.4, 0.8),
    fontFace: 'Aptos Display',
    fontSize: 24,
    bold: true,
    color: TEXT,
    margin: 0,
    ...directed(title),
  });

  // Cleaned before filtering, so that no empty bullet is left: `['One', ' ']` gives one.
  const lines = slideContent.map((line) => printable(line).trim()).filter(Boolean);
  slide.addText(
    (lines.length > 0 ? lines : ['Overview pending']).map((text) => ({
      text,
      options: { bullet: { indent: 18 }, breakLine: true, ...directed(text) },
    })),
    {
      ...at(1.05, 1.95, 10.8, 3.7),
      fontFace: 'Aptos',
      fontSize: 18,
      color: TEXT,
      paraSpaceAfter: 10,
      valign: 'top',
      margin: 0,
    },
  );

  const said = printable(narration).trim();
  // Without narration the slide ends here, with no empty box. Otherwise the box is added before
  // its text, which thus lies on top.
  if (!said) return;
  slide.addShape('roundRect', { ...at(0.9, 5.95, 11.35, 1.05), rectRadius: 0.08, ...filled(NOTE_BOX) });
  slide.addText(said, {
    ...at(1.1, 6.18, 10.95, 0.62),
    fontFace: 'Aptos',
    fontSize: 10,
    color: MUTED,
    margin: 0,
    fit: 'shrink',
    ...directed(said),
  });
}

/** Without the signs that no slide may hold: with one of them the whole deck does not open. */
function printable(text: string): string {
  return text.replace(/[^\t\n\r\P{Cc}]/gu, '');
}
