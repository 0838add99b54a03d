/*
 * Turns a PowerPoint file into plain data that can be drawn without knowing its XML. The
 * presentation part gives the slide size and the order of slides; a SlideReader for each slide
 * then gathers its layout, master and theme and lays their shapes over one another. Positions and
 * sizes pass through toShare on the way. The readers share one SlidePackage, which also hands out
 * the picture addresses, and the deck's release is passed on to it.
 */
import { type Part, SlidePackage, slidePaths } from './SlidePackage';
import { readColor, readSlideColors, type SlideColors } from './slideColors';
import { find, findAll, numberOf } from './xml';

/** Lengths are shares of the slide's width, so that a slide can be drawn at any size. */
export interface Slide {
  background?: string;
  backgroundPicture?: string;
  shapes: SlideShape[];
}

export interface SlideShape {
  x: number;
  /**
   * A share of the width too, not of the height: the bottom of a 16:9 slide lies at 0.5625.
   */
  y: number;
  width: number;
  height: number;
  /** In degrees. */
  turn: number;
  fill?: string;
  line?: { color: string; width: number };
  isRound?: boolean;
  picture?: string;
  text?: SlideText;
  table?: { cells: { text: SlideText; fill?: string }[]; height: number }[];
  /**
   * Column widths stay in the file's own units, unlike the row heights: 2000000 and 1000000 mean
   * two to one.
   */
  columns?: number[];
  /** What a shape holds that cannot be drawn here, such as "chart". */
  missing?: string;
}

export interface SlideText {
  align: 'start' | 'center' | 'end';
  paragraphs: { align?: string; bullet?: string; indent: number; runs: SlideRun[] }[];
}

interface SlideRun {
  text: string;
  size: number;
  color?: string;
  isBold: boolean;
  isItalic: boolean;
  isUnderlined: boolean;
}

export interface SlideDeck {
  /** Width by height. */
  ratio: number;
  slides: Slide[];
  release(): void;
}

const EMU_PER_POINT = 12_700;
/**
 * The size of letters for which neither the run nor an inherited style names one.
 */
const TEXT_POINTS = 18;
/**
 * Rotations are written in 60,000ths of a degree: 5400000 is 90.
 */
const TURN = 60_000;

/** A placeholder takes its place and its letters from the layout and the master below it. */
interface Below {
  shape?: Element;
  styles?: Element;
}

export function readSlides(bytes: ArrayBuffer): SlideDeck {
  const file = new SlidePackage(bytes);
  const presentation = file.read('ppt/presentation.xml');
  const size = find(presentation.root, 'sldSz');
  // A presentation without a size is taken for 16:9: 12192000 by 6858000.
  const width = numberOf(size, 'cx') ?? 12_192_000;
  const slides = slidePaths(presentation).map((path) => new SlideReader(file, path, width).read());
  return { ratio: width / (numberOf(size, 'cy') ?? 6_858_000), slides, release: () => file.release() };
}

class SlideReader {
  private readonly slide: Part;
  private readonly layout: Part | undefined;
  private readonly master: Part | undefined;
  private readonly colors: SlideColors;

  constructor(
    private readonly file: SlidePackage,
    path: string,
    private readonly slideWidth: number,
  ) {
    // Each part is found through the one before it, so the order matters. A missing layout leaves
    // the master and the theme undefined as well.
    this.slide = file.read(path);
    this.layout = file.readRelated(this.slide, 'slideLayout');
    this.master = file.readRelated(this.layout, 'slideMaster');
    this.colors = readSlideColors(file.readRelated(this.master, 'theme')?.root, this.master?.root);
  }

  read(): Slide {
    // From the bottom up: shapes pushed later lie on top, and a later background replaces an
    // earlier one.
    const layers = [this.master, this.layout, this.slide].filter((part) => part !== undefined);
    const slide: Slide = { shapes: [] };
    for (const part of layers) {
      const background = find(part.root, 'cSld', 'bg');
      const properties = find(background, 'bgPr');
      slide.background =
        readColor(find(properties, 'solidFill') ?? find(background, 'bgRef'), this.colors) ??
        slide.background;
      const picture = this.file.pictureUrl(part, find(properties, 'blipFill', 'blip'));
      // A layer with background properties of its own also clears the picture from below, so a
      // slide in a plain colour hides the master's picture.
      if (properties) slide.backgroundPicture = picture;
      const tree = find(part.root, 'cSld', 'spTree');
      slide.shapes.push(...this.readShapes(tree, part));
    }
    return slide;
  }

  private readShapes(tree: Element | undefined, part: Part): SlideShape[] {
    // The order of the elements is the order of drawing and must be kept. A group yields several
    // shapes, an unknown element none.
    return [...(tree?.children ?? [])].flatMap((element) => {
      if (element.localName === 'grpSp') return this.readGroup(element, part);
      if (!['sp', 'pic', 'cxnSp', 'graphicFrame'].includes(element.localName)) return [];
      const placeholder = placeholderOf(element);
      // What a layout holds for others to fill is no part of the picture.
      if (placeholder && part !== this.slide) return [];
      const below = this.findBelow(placeholder);
      return this.readShape(element, part, below) ?? [];
    });
  }

  /**
   * Shapes in a group are placed in the group's own coordinates and are mapped to its frame here.
   * With an inner frame at 0 of width 0.4 and an outer one at 0.5 of width 0.2, a shape at 0.1
   * lands at 0.55 and is half as wide. Groups within groups are mapped from the inside out, as
   * readShapes calls back here.
   */
  private readGroup(group: Element, part: Part): SlideShape[] {
    const frame = find(group, 'grpSpPr', 'xfrm');
    const shapes = this.readShapes(group, part);
    const outer = this.readFrame(frame, 'off', 'ext');
    const inner = this.readFrame(frame, 'chOff', 'chExt');
    // An inner frame without width or height would mean dividing by zero, so the shapes stay as
    // they are.
    if (!outer || !inner?.width || !inner.height) return shapes;
    const [byX, byY] = [outer.width / inner.width, outer.height / inner.height];
    return shapes.map((shape) => ({
      ...shape,
      x: outer.x + (shape.x - inner.x) * byX,
      y: outer.y + (shape.y - inner.y) * byY,
      width: shape.width * byX,
      height: shape.height * byY,
    }));
  }

  private findBelow(placeholder: Element | undefined): Below {
    if (!placeholder) return {};
    const type = placeholder.getAttribute('type') ?? 'body';
    const [inLayout, inMaster] = [this.layout, this.master].map((part) => {
      const shapes = findAll(find(part?.root, 'cSld', 'spTree'), 'sp').map(
        (shape) => [shape, placeholderOf(shape)] as const,
      );
      const index = placeholder.getAttribute('idx');
      // The index decides first; two placeholders that both lack one don't count as the same. Only
      // then does the type match, where a missing type means 'body'.
      const same = shapes.find(([, other]) => other && index !== null && other.getAttribute('idx') === index);
      return (same ??
        shapes.find(([, other]) => other && (other.getAttribute('type') ?? 'body') === type))?.[0];
    });
    const styles = find(this.master?.root, 'txStyles', /title/i.test(type) ? 'titleStyle' : 'bodyStyle');
    // The layout's place goes before the master's. If neither has one, the layout's shape is
    // returned without a place.
    const shape = [inLayout, inMaster].find((candidate) => find(candidate, 'spPr', 'xfrm')) ?? inLayout;
    return {
      shape,
      styles: find(inLayout, 'txBody', 'lstStyle', 'lvl1pPr') ? find(inLayout, 'txBody', 'lstStyle') : styles,
    };
  }

  private readShape(element: Element, part: Part, below: Below): SlideShape | undefined {
    const properties = find(element, 'spPr');
    // Tables and charts keep their frame directly in the element, not in spPr. A placeholder
    // without a frame takes the one below it; with none at all the shape is left out.
    const frame = find(properties, 'xfrm') ?? find(element, 'xfrm') ?? find(below.shape, 'spPr', 'xfrm');
    const place = this.readFrame(frame, 'off', 'ext');
    if (!place) return undefined;
    const outline = find(properties, 'ln');
    const lineColor = readColor(find(outline, 'solidFill'), this.colors);
    const form = find(properties, 'prstGeom')?.getAttribute('prst') ?? '';
    const body = find(element, 'txBody');
    // Of the graphic data only tables are drawn. For others the name of the first element is
    // passed on as missing, such as "chart".
    const data = find(element, 'graphic', 'graphicData');
    const table = find(data, 'tbl');
    return {
      ...place,
      turn: (numberOf(frame, 'rot') ?? 0) / TURN,
      fill: readColor(find(properties, 'solidFill'), this.colors),
      line: lineColor ? { color: lineColor, width: this.toShare(numberOf(outline, 'w') ?? 9525) } : undefined,
      isRound: /ellipse|round/i.test(form),
      picture: this.file.pictureUrl(
        part,
        find(element, 'blipFill', 'blip') ?? find(properties, 'blipFill', 'blip'),
      ),
      text: body && this.readText(body, below),
      columns:
        table && findAll(find(table, 'tblGrid'), 'gridCol').map((column) => numberOf(column, 'w') ?? 1),
      table: table && findAll(table, 'tr').map((row) => this.readRow(row)),
      missing: data && !table ? (data.firstElementChild?.localName ?? 'object') : undefined,
    };
  }

  private readRow(row: Element) {
    return {
      height: this.toShare(numberOf(row, 'h') ?? 0),
      cells: findAll(row, 'tc').map((cell) => ({
        text: this.readText(find(cell, 'txBody'), {}),
        fill: readColor(find(cell, 'tcPr', 'solidFill'), this.colors),
      })),
    };
  }

  private readText(body: Element | undefined, { styles }: Below): SlideText {
    // The anchor places the whole text vertically; each paragraph has its own horizontal
    // alignment.
    const anchor = find(body, 'bodyPr')?.getAttribute('anchor');
    return {
      align: anchor === 'ctr' ? 'center' : anchor === 'b' ? 'end' : 'start',
      paragraphs: findAll(body, 'p').map((paragraph) => {
        const own = find(paragraph, 'pPr');
        const level = numberOf(own, 'lvl') ?? 0;
        // Levels count from 0 in the paragraph but from 1 in the style names: level 1 reads
        // lvl2pPr.
        const style = find(styles, `lvl${level + 1}pPr`);
        // The first that says anything about bullets decides. A buNone counts, so a paragraph can
        // switch off the bullet of its style.
        const bullet = [own, style].find((from) => find(from, 'buChar') || find(from, 'buNone'));
        const texts = [...paragraph.children].filter(({ localName }) =>
          ['r', 'fld', 'br'].includes(localName),
        );
        return {
          align: alignOf(own) ?? alignOf(style),
          bullet: find(bullet, 'buChar')?.getAttribute('char') ?? undefined,
          indent: level,
          runs: texts.map((run) => this.readRun(run, find(style, 'defRPr'))),
        };
      }),
    };
  }

  private readRun(run: Element, inherited: Element | undefined): SlideRun {
    const own = find(run, 'rPr');
    const read = (name: string) => own?.getAttribute(name) ?? inherited?.getAttribute(name);
    // Sizes are in hundredths of a point: "2400" is 24 points, or 304800 EMU, which is 0.025 of a
    // slide 12192000 wide.
    const points = Number(read('sz') ?? TEXT_POINTS * 100) / 100;
    return {
      text: run.localName === 'br' ? '\n' : (find(run, 't')?.textContent ?? ''),
      size: this.toShare(points * EMU_PER_POINT),
      color:
        readColor(find(own, 'solidFill'), this.colors) ??
        readColor(find(inherited, 'solidFill'), this.colors) ??
        this.colors.tx1,
      isBold: read('b') === '1',
      isItalic: read('i') === '1',
      isUnderlined: !['none', undefined, null].includes(read('u')),
    };
  }

  private readFrame(frame: Element | undefined, offset: string, extent: string) {
    const [from, size] = [find(frame, offset), find(frame, extent)];
    // Half a frame is no frame, but a missing attribute within one counts as 0.
    if (!from || !size) return undefined;
    const share = (element: Element, name: string) => this.toShare(numberOf(element, name) ?? 0);
    return { x: share(from, 'x'), y: share(from, 'y'), width: share(size, 'cx'), height: share(size, 'cy') };
  }

  private toShare(emu: number): number {
    return emu / this.slideWidth;
  }
}

function placeholderOf(shape: Element): Element | undefined {
  // The wrapper's name changes with the kind of shape, such as nvSpPr or nvPicPr, hence the
  // pattern.
  const about = [...shape.children].find(({ localName }) => /^nv.*Pr$/.test(localName));
  return find(about, 'nvPr', 'ph');
}

function alignOf(properties: Element | undefined): string | undefined {
  const align = properties?.getAttribute('algn');
  // Undefined lets the caller ask the style next; a value that is not in the table becomes 'left'.
  return align ? ({ ctr: 'center', r: 'right', just: 'justify' }[align] ?? 'left') : undefined;
}
