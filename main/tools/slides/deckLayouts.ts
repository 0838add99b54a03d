/*
 * Three ways to set a section on a slide, each with its title on top and at most four points
 * below. All of them write into fixed boxes, with texts shortened first and then shrunk to fit,
 * and stay above the footer that the caller adds afterwards. What is drawn later covers what came
 * before, so shapes precede the text on them.
 */
import type PptxGenJS from 'pptxgenjs';
import { type Box, type DeckSection, draw, LEFT, pptSoftShadow, shorten, WIDTH, write } from './deckStyle';

const MOST_POINTS = 4;
const SHRINK = { fit: 'shrink' } as const;
const CENTRED = { align: 'center', bold: true } as const;

/**
 * Further points are dropped without a sign, since the boxes below have room for four.
 */
const pointsOf = ({ slideContent }: DeckSection) => slideContent.slice(0, MOST_POINTS);

/** The points on the left, beside a dark panel with the number of the slide. */
export function layoutDeckBulletsWithBrief(
  slide: PptxGenJS.Slide,
  section: DeckSection,
  number: string,
): void {
  const { title } = section;
  write(slide, shorten(title, 72), [LEFT, 0.5, 4.35, 0.78], ['title', 30, 'ink'], { bold: true, ...SHRINK });
  const bullets = pointsOf(section).map((point) => ({
    text: shorten(point, 92),
    options: { bullet: true, breakLine: true },
  }));
  // Without points, the title and the panel stand alone.
  if (bullets.length > 0) {
    write(slide, bullets, [0.72, 1.55, 4.25, 2.1], ['body', 15, 'ink'], { paraSpaceAfter: 8, ...SHRINK });
  }
  const panel: Box = [5.55, 0.65, 3.9, 3.58];
  draw(slide, 'rect', panel, 'primary', { shadow: pptSoftShadow() });
  // The number takes the box of the panel itself, which centres it there.
  write(slide, number, panel, ['title', 115, 'accent'], { ...CENTRED, valign: 'middle' });
}

/** The points on four cards, over a band. */
export function layoutDeckNumberedCards(slide: PptxGenJS.Slide, section: DeckSection): void {
  const { title } = section;
  write(slide, shorten(title, 68), [LEFT, 0.45, 8.8, 0.55], ['title', 28, 'primary'], {
    bold: true,
    ...SHRINK,
  });
  for (const [at, point] of pointsOf(section).entries()) {
    // Two columns, filled row by row: the fourth card (at = 3) starts at x 5.05 and y 2.90 and
    // ends at 3.98, above the band at 4.38.
    const [x, y] = [LEFT + (at % 2) * 4.55, 1.35 + Math.floor(at / 2) * 1.55];
    draw(slide, 'roundRect', [x, y, 4.05, 1.08], 'white', { rectRadius: 0.08, shadow: pptSoftShadow() });
    draw(slide, 'ellipse', [x + 0.25, y + 0.27, 0.48, 0.48], 'secondary');
    write(slide, `${at + 1}`, [x + 0.25, y + 0.39, 0.48, 0.16], ['label', 9, 'white'], CENTRED);
    write(slide, shorten(point, 92), [x + 0.92, y + 0.22, 2.82, 0.55], ['body', 13, 'ink'], SHRINK);
  }
  draw(slide, 'rect', [0, 4.38, WIDTH, 0.48], 'primary');
}

/** The points as steps along a line, above and below it in turn. */
export function layoutDeckStepSequence(slide: PptxGenJS.Slide, section: DeckSection): void {
  const { title } = section;
  write(slide, shorten(title, 68), [LEFT, 0.48, 8.8, 0.58], ['title', 29, 'ink'], { bold: true, ...SHRINK });
  // The line comes first, so that the circles cover it.
  draw(slide, 'rect', [1, 2.82, 7.95, 0.06], 'secondary');
  for (const [at, point] of pointsOf(section).entries()) {
    // Circles start at 1.02, 3.16, 5.30 and 7.44; the last ends at 8.08, within the line.
    const x = 1.02 + 2.14 * at;
    const isAbove = at % 2 === 0;
    draw(slide, 'ellipse', [x, 2.52, 0.64, 0.64], isAbove ? 'primary' : 'secondary');
    write(slide, `${at + 1}`, [x, 2.69, 0.64, 0.18], ['label', 10, 'white'], CENTRED);
    // Texts above end at 2.06 and those below start at 3.36, clear of the circles between 2.52 and
    // 3.16.
    const place = isAbove ? 1.42 : 3.36;
    write(slide, shorten(point, 70), [x - 0.42, place, 1.5, 0.64], ['body', 12, 'ink'], {
      align: 'center',
      ...SHRINK,
    });
  }
}
