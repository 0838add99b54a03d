import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PDFDocument, PDFFont } from 'pdf-lib';
import type { DeliverableScript } from '../../../common/generation';
import { app } from '../../../platform/desktop';
import { sectionTitle } from './parseScript';
import { wrapText } from './wrapText';

// In points, from the bottom left. A4 on its side.
const WIDTH = 842;
const HEIGHT = 595;
const MARGIN = 56;
const BAND_HEIGHT = 16;
const FIRST_LINE = 527;

type Colour = [red: number, green: number, blue: number];
const BAND_COLOUR: Colour = [0.388, 0.4, 0.945];

/** How the paragraphs of a section look, in their order. */
const STYLES: readonly {
  font: keyof Fonts;
  size: number;
  colour: Colour;
  /** From the line before it to its first line, and from each of its lines to the next. */
  gap: number;
  leading: number;
}[] = [
  { font: 'body', size: 16, colour: [0.392, 0.431, 0.51], gap: 0, leading: 22 },
  { font: 'heading', size: 26, colour: [0.059, 0.09, 0.165], gap: 48, leading: 34 },
  { font: 'body', size: 13, colour: [0.2, 0.239, 0.329], gap: 49, leading: 20 },
];

interface Fonts {
  heading: PDFFont;
  body: PDFFont;
}

/** A handout: each section of the script begins a page, and takes as many as it needs. */
export async function makePdf(script: DeliverableScript): Promise<Uint8Array> {
  // Large, and hardly ever needed.
  const { PDFDocument, rgb } = await import('pdf-lib');
  const pdf = await PDFDocument.create();
  const sections = script.sections.map(({ title, narration }, index) => [
    script.title,
    title.trim() || sectionTitle(index),
    narration.trim() || 'No narration provided.',
  ]);
  const fonts = await chooseFonts(pdf, sections.flat().join(' '));
  const addPage = () => {
    const page = pdf.addPage([WIDTH, HEIGHT]);
    const band = { x: 0, y: HEIGHT - BAND_HEIGHT, width: WIDTH, height: BAND_HEIGHT };
    page.drawRectangle({ ...band, color: rgb(...BAND_COLOUR) });
    return page;
  };

  for (const paragraphs of sections) {
    let page = addPage();
    let y = FIRST_LINE;
    for (const [at, text] of paragraphs.entries()) {
      const { size, colour, gap, leading, ...style } = STYLES[at]!;
      const font = fonts[style.font];
      for (const [number, line] of wrapText(text, measureWith(font, size), WIDTH - 2 * MARGIN).entries()) {
        y -= number === 0 ? gap : leading;
        if (y < MARGIN) {
          page = addPage();
          y = FIRST_LINE;
        }
        page.drawText(line, { x: MARGIN, y, size, font, color: rgb(...colour) });
      }
    }
  }
  return pdf.save();
}

/** The fonts that every reader has; one that knows Chinese where they lack a character of the text. */
async function chooseFonts(pdf: PDFDocument, text: string): Promise<Fonts> {
  const { StandardFonts } = await import('pdf-lib');
  const body = await pdf.embedFont(StandardFonts.Helvetica);
  const known = new Set(body.getCharacterSet());
  if ([...text].some((sign) => sign.trim() && !known.has(sign.codePointAt(0)!))) {
    try {
      const { default: fontkit } = await import('@pdf-lib/fontkit');
      const { default: subsetFont } = await import('subset-font');
      pdf.registerFontkit(fontkit);
      const file = join(app.folder('resources'), 'assets', 'fonts', 'NotoSansSC-Regular.woff2');
      // Cut down here: what the PDF library cuts itself loses the shapes of many characters. Without the variants that
      // the font has of some, since a reader who copies the text would not get those.
      const used = await subsetFont(await readFile(file), text, {
        targetFormat: 'truetype',
        noLayoutClosure: true,
      });
      const font = await pdf.embedFont(used);
      return { heading: font, body: font };
    } catch (error) {
      console.warn('[deliverables] The font for Chinese cannot be used:', error);
    }
  }
  return { heading: await pdf.embedFont(StandardFonts.HelveticaBold), body };
}

/** Measuring takes long: each character is measured once. */
function measureWith(font: PDFFont, size: number): (text: string) => number {
  const widths = new Map<string, number>();
  const widthOf = (sign: string) => {
    const width = widths.get(sign) ?? font.widthOfTextAtSize(sign, size);
    widths.set(sign, width);
    return width;
  };
  return (text) => [...text].reduce((total, sign) => total + widthOf(sign), 0);
}
