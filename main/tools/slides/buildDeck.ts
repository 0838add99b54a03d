/*
 * Turns an outline into the bytes of a slide deck. The title slide comes first, then each section
 * gets a slide whose layout, notes and footer are added in turn, and the finished file passes
 * through a last step for its notes. Positions are fixed in inches, so they hold only for the
 * slide size set here.
 */
import type PptxGenJS from 'pptxgenjs';
import { layoutDeckBulletsWithBrief, layoutDeckNumberedCards, layoutDeckStepSequence } from './deckLayouts';
import { DECK_PALETTE, type DeckSection, draw, HEIGHT, LEFT, readable, shorten, write } from './deckStyle';
import { fitNotes } from './fitNotes';

/** They take turns. */
const LAYOUTS = [layoutDeckBulletsWithBrief, layoutDeckNumberedCards, layoutDeckStepSequence];
const LISTED_SECTIONS = 4;

/** An editable slide deck: a title slide, and one for each section. */
export async function buildDeck(title: string, sections: DeckSection[]): Promise<Uint8Array> {
  // Large, and hardly ever needed.
  const { default: Presentation } = await import('pptxgenjs');
  const deck = new Presentation();
  // This format is 10 by 5.625 inches, the size that WIDTH and HEIGHT assume.
  deck.layout = 'LAYOUT_16x9';
  deck.author = 'Tessaloom';
  deck.company = 'Tessaloom';
  deck.title = deck.subject = shorten(title, 200);
  deck.theme = { headFontFace: 'Georgia', bodyFontFace: 'Calibri' };
  addDeckTitleSlide(deck, title, sections);
  for (const [index, section] of sections.entries()) {
    const slide = deck.addSlide();
    slide.background = { color: DECK_PALETTE.cream };
    // Drawn before the layout, so that whatever the layout adds lies above it.
    draw(slide, 'rect', [0, 0, 0.22, HEIGHT], 'primary');
    // The title slide is number 1, so the section at index 0 is shown as "02".
    const number = slideNumber(index + 2);
    // Sections 0, 3 and 6 share the first layout.
    LAYOUTS[index % LAYOUTS.length]!(slide, section, number);
    // A narration of nothing but spaces or control signs ends up empty and gets no notes.
    const said = readable(section.narration);
    if (said) slide.addNotes(said);
    addDeckFooter(slide, title, number);
  }
  return fitNotes((await deck.write({ outputType: 'nodebuffer' })) as Uint8Array);
}

function addDeckTitleSlide(deck: PptxGenJS, title: string, sections: DeckSection[]): void {
  const slide = deck.addSlide();
  slide.background = { color: DECK_PALETTE.primary };
  // 6.55 and 3.45 make 10, so the panel reaches the right edge.
  draw(slide, 'rect', [6.55, 0, 3.45, HEIGHT], 'secondary');
  const line = { color: DECK_PALETTE.accent, width: 2, transparency: 10 };
  // The quarter that leads to the list without crossing it.
  slide.addShape('arc', { x: 6.05, y: 0.52, w: 2.1, h: 2.1, angleRange: [180, 270], line });
  const kicker = { bold: true, charSpacing: 1.6 };
  write(slide, 'TESSALOOM PRESENTATION', [LEFT, 0.75, 5.4, 0.22], ['label', 9, 'accent'], kicker);
  const heading = { bold: true, breakLine: false, fit: 'shrink' } as const;
  write(slide, shorten(title, 86), [LEFT, 1.28, 5.9, 1.55], ['title', 39, 'white'], heading);
  const count = `${sections.length} structured sections`;
  write(slide, count, [LEFT, 3.22, 5.6, 0.32], ['body', 14, 'accent'], { italic: true });
  // Rows start at 1.14, 1.86, 2.58 and 3.30. Further sections are not listed, but the count above
  // includes them.
  for (const [at, section] of sections.slice(0, LISTED_SECTIONS).entries()) {
    const y = 1.14 + 0.72 * at;
    draw(slide, 'ellipse', [7.02, y, 0.38, 0.38], 'accent');
    const centred = { align: 'center', bold: true } as const;
    write(slide, `${at + 1}`, [7.02, y + 0.07, 0.38, 0.16], ['label', 9, 'primary'], centred);
    // A section without a title still gets a name in the list.
    const name = shorten(section.title || `Section ${at + 1}`, 40);
    write(slide, name, [7.58, y + 0.02, 1.8, 0.3], ['body', 12, 'white'], { bold: true, fit: 'shrink' });
  }
}

/**
 * 2 becomes "02"; numbers of three digits stay as they are.
 */
const slideNumber = (number: number) => String(number).padStart(2, '0');

function addDeckFooter(slide: PptxGenJS.Slide, title: string, number: string): void {
  write(slide, shorten(title, 58), [LEFT, 5.22, 7.5, 0.18], ['body', 8, 'muted']);
  write(slide, number, [9.08, 5.18, 0.35, 0.25], ['label', 9, 'primary'], { bold: true, align: 'right' });
  draw(slide, 'rect', [9.5, 5.28, 0.25, 0.04], 'secondary');
}
