/*
 * Turns Markdown into the bytes of a Word document. The text is parsed into a tree and its
 * pictures are loaded; a DocxWriter then walks the tree without waiting for anything, with blocks
 * for paragraphs, lists and tables and runs for what stands within a line. On its way the writer
 * gathers footnote references and list numberings. So the body must be written before the
 * footnotes, and both before the document takes the numberings.
 */
import {
  AlignmentType,
  BorderStyle,
  Document,
  ExternalHyperlink,
  HeadingLevel,
  type ILevelsOptions,
  ImageRun,
  type IParagraphOptions,
  type IPropertiesOptions,
  type IRunOptions,
  LevelFormat,
  Packer,
  Paragraph,
  type ParagraphChild,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from 'docx';
import type {
  FootnoteDefinition,
  List,
  Table as MarkdownTable,
  PhrasingContent,
  Root,
  RootContent,
} from 'mdast';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { MARKDOWN_DIALECT } from '../../../../platform/markdown';
import type { DocxImage } from './loadDocxImage';

interface DocxOptions
  extends Pick<IPropertiesOptions, 'title' | 'creator' | 'lastModifiedBy' | 'description'> {
  /** The picture of an address in the text; nothing leaves it out. */
  loadImage(url: string): Promise<DocxImage | undefined>;
}

const HEADINGS = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
];
/**
 * Word chooses by script: Chinese characters take the eastAsia font, Latin letters the others.
 */
const FONT = { ascii: 'Calibri', hAnsi: 'Calibri', eastAsia: 'Microsoft YaHei' };
/**
 * Twentieths of a point: 480 are 24 points.
 */
const INDENT = 480;
/**
 * Word's lists have nine levels, counted from 0.
 */
const LEVELS = [0, 1, 2, 3, 4, 5, 6, 7, 8];

/** A Word document of a Markdown text, read as the windows show it. */
export async function markdownToDocx(markdown: string, options: DocxOptions): Promise<Buffer> {
  const { loadImage, ...properties } = options;
  const processor = unified().use(remarkParse).use(MARKDOWN_DIALECT);
  // Parsing alone gives the raw tree; plugins that change trees act only in run.
  const tree = (await processor.run(processor.parse(markdown))) as Root;
  const images = new Map<string, DocxImage | undefined>();
  for (const url of imageUrlsIn(tree)) {
    // Asks with has, not get: a picture that failed is stored as undefined and must not be loaded
    // again. One that cannot be loaded is left out and does not stop the document.
    if (!images.has(url)) images.set(url, await loadImage(url).catch(() => undefined));
  }
  const writer = new DocxWriter(images);
  // The order counts: only writing the blocks fills the list of notes that footnotes goes through.
  const children = [...writer.blocks(tree.children), ...writer.footnotes(tree)];
  const document = new Document({
    ...properties,
    styles: {
      default: { document: { run: { font: FONT, size: 22 }, paragraph: SPACING }, ...HEADING_STYLES },
    },
    numbering: { config: writer.numberings },
    sections: [{ children }],
  });
  return Packer.toBuffer(document);
}

/**
 * 120 twentieths are 6 points after a paragraph; 320 are 240ths of a line, so about 1.33 lines.
 */
const SPACING = { spacing: { after: 120, line: 320 } };
/**
 * The size is in half points, so 36 means 18 points. With keepNext a heading does not stay behind
 * alone at the foot of a page.
 */
const headingStyle = (size: number, before: number) => ({
  run: { font: FONT, size, bold: true, color: '1B1D24' },
  paragraph: { spacing: { before, after: 120 }, keepNext: true },
});
const HEADING_STYLES = {
  heading1: headingStyle(36, 0),
  heading2: headingStyle(28, 360),
  heading3: headingStyle(24, 240),
};

/**
 * In the order of the text and with repeats, which the caller skips.
 */
function imageUrlsIn(node: Root | RootContent): string[] {
  if (node.type === 'image') return [node.url];
  return 'children' in node ? node.children.flatMap(imageUrlsIn) : [];
}

/** They may stand in quotes and lists, too. */
function footnotesIn(node: Root | RootContent): FootnoteDefinition[] {
  if (node.type === 'footnoteDefinition') return [node];
  return 'children' in node ? node.children.flatMap(footnotesIn) : [];
}

/**
 * One for each document, since note numbers and list names are counted up in its fields.
 */
class DocxWriter {
  /** Every list has its own, or the numbers of one would go on in the next. */
  readonly numberings: { reference: string; levels: ILevelsOptions[] }[] = [];

  /** In the order in which the text refers to them. */
  private readonly notes: string[] = [];

  constructor(private readonly images: ReadonlyMap<string, DocxImage | undefined>) {}

  /** Those that the text refers to, for its end; one may lead to another. */
  footnotes(tree: Root): (Paragraph | Table)[] {
    if (this.notes.length === 0) return [];
    const definitions = footnotesIn(tree);
    const blocks: (Paragraph | Table)[] = [new Paragraph({ thematicBreak: true })];
    // The list may grow during this loop: writing a note can add another, and the iterator reaches
    // that too. It ends even when notes refer to each other, as each identifier is added once.
    for (const [at, note] of this.notes.entries()) {
      const definition = definitions.find(({ identifier }) => identifier === note);
      const [first, ...rest] = definition?.children ?? [];
      // A first paragraph shares the line of the number. Any other beginning leaves the number
      // alone on its line and follows as blocks. A note without a definition keeps just its
      // number.
      const words = first?.type === 'paragraph' ? this.runs(first.children) : [];
      blocks.push(new Paragraph({ children: [new TextRun(`${at + 1}. `), ...words] }));
      blocks.push(...this.blocks(first?.type === 'paragraph' ? rest : (definition?.children ?? [])));
    }
    return blocks;
  }

  /**
   * The style reaches the paragraphs within; depth counts nested lists only, so a quote passes it
   * on unchanged.
   */
  blocks(nodes: readonly RootContent[], style: IParagraphOptions = {}, depth = 0): (Paragraph | Table)[] {
    return nodes.flatMap((node) => this.block(node, style, depth));
  }

  private block(node: RootContent, style: IParagraphOptions, depth: number): (Paragraph | Table)[] {
    switch (node.type) {
      case 'heading': {
        const children = this.runs(node.children);
        return [new Paragraph({ ...style, heading: HEADINGS[node.depth - 1], children })];
      }
      case 'paragraph': {
        const children = this.runs(node.children);
        // One whose picture is gone.
        return children.length > 0 ? [new Paragraph({ ...style, children })] : [];
      }
      case 'blockquote': {
        const border = { left: { style: BorderStyle.SINGLE, size: 12, color: 'B8BCC8', space: 8 } };
        return this.blocks(node.children, { ...style, border, indent: { left: INDENT / 2 } }, depth);
      }
      case 'list':
        return this.list(node, depth);
      case 'table':
        // Word joins tables that touch, so an empty paragraph keeps them apart.
        return [this.table(node), new Paragraph({})];
      case 'code':
        // A newline inside a run breaks no line in Word, so each line of code is a paragraph.
        return node.value
          .split('\n')
          .map(
            (line) => new Paragraph({ ...style, children: [new TextRun({ text: line, font: 'Consolas' })] }),
          );
      case 'thematicBreak':
        return [new Paragraph({ thematicBreak: true })];
      case 'html':
        // Comments vanish, even those over several lines; other HTML is shown as it was written.
        return /^<!--.*-->$/s.test(node.value) ? [] : [new Paragraph({ ...style, text: node.value })];
      // Footnote definitions end here, too, and so do not show up in the middle of the text:
      // footnotes writes them.
      default:
        return [];
    }
  }

  private list({ ordered, start, children }: List, depth: number): (Paragraph | Table)[] {
    // Lists nested deeper than the ninth level stay at it, as Word has no further one.
    const level = Math.min(depth, LEVELS.length - 1);
    // Called once for the whole list, so that its items count on together. A list that starts at 4
    // keeps its 4.
    const marker = { numbering: { reference: this.addNumbering(ordered ? (start ?? 1) : undefined), level } };
    return children.flatMap((item) => {
      const [first, ...rest] = item.children;
      const box = typeof item.checked === 'boolean' ? (item.checked ? '☑ ' : '☐ ') : '';
      // The marker belongs to the first block alone. Where that is no plain paragraph, the marker
      // travels as style to the block that is.
      const head =
        first?.type === 'paragraph'
          ? [new Paragraph({ ...marker, children: [new TextRun(box), ...this.runs(first.children)] })]
          : this.blocks(first ? [first] : [], marker, depth + 1);
      // Lines up with the words of the item: at level 0 both stand 480 in.
      return [...head, ...this.blocks(rest, { indent: { left: INDENT * (level + 1) } }, depth + 1)];
    });
  }

  /** Without a start it has points in place of numbers. */
  private addNumbering(start?: number): string {
    const reference = `list-${this.numberings.length + 1}`;
    // All levels are described, though a list uses just that of its depth. Word replaces "%1" by
    // the number at the first level, so level 0 has the text "%1.".
    const levels = LEVELS.map((level) => ({
      level,
      format: start === undefined ? LevelFormat.BULLET : LevelFormat.DECIMAL,
      text: start === undefined ? '•' : `%${level + 1}.`,
      alignment: AlignmentType.START,
      start,
      style: { paragraph: { indent: { left: INDENT * (level + 1), hanging: INDENT * 0.7 } } },
    }));
    this.numberings.push({ reference, levels });
    return reference;
  }

  private table({ children: rows }: MarkdownTable): Table {
    // Rows may differ in length: with rows of three and two cells, the second gets an empty third.
    const columns = Math.max(1, ...rows.map(({ children }) => children.length));
    const border = { style: BorderStyle.SINGLE, size: 4, color: 'C9CCD6' };
    const borders = { top: border, bottom: border, left: border, right: border };
    return new Table({
      width: { size: 100, type: WidthType.PERCENTAGE },
      rows: rows.map((row, at) => {
        const isHead = at === 0;
        const cells = Array.from({ length: columns }, (_, column) => {
          const runs = this.runs(row.children[column]?.children ?? [], isHead ? { bold: true } : {});
          return new TableCell({
            borders,
            margins: { top: 60, bottom: 60, left: 100, right: 100 },
            ...(isHead && { shading: { fill: 'EEF0F5' } }),
            children: [new Paragraph({ spacing: { after: 0 }, children: runs })],
          });
        });
        // The head is repeated on every page that the table reaches, and no row is torn between
        // two pages.
        return new TableRow({ tableHeader: isHead, cantSplit: true, children: cells });
      }),
    });
  }

  private runs(nodes: readonly PhrasingContent[], style: IRunOptions = {}): ParagraphChild[] {
    return nodes.flatMap((node) => this.run(node, style));
  }

  /**
   * Styles add up on the way in: emphasis inside strong text comes out both bold and italic.
   */
  private run(node: PhrasingContent, style: IRunOptions): ParagraphChild[] {
    switch (node.type) {
      case 'text':
      case 'html':
        return [new TextRun({ ...style, text: node.value })];
      case 'strong':
        return this.runs(node.children, { ...style, bold: true });
      case 'emphasis':
        return this.runs(node.children, { ...style, italics: true });
      case 'delete':
        return this.runs(node.children, { ...style, strike: true });
      case 'inlineCode':
        return [new TextRun({ ...style, text: node.value, font: 'Consolas' })];
      case 'break':
        return [new TextRun({ break: 1 })];
      case 'footnoteReference': {
        // The first reference settles the number, and later ones to the same note repeat it.
        if (!this.notes.includes(node.identifier)) this.notes.push(node.identifier);
        const number = String(this.notes.indexOf(node.identifier) + 1);
        return [new TextRun({ ...style, text: number, superScript: true })];
      }
      case 'link': {
        const children = this.runs(node.children, { ...style, style: 'Hyperlink' });
        // Only web addresses become links; of others the words remain.
        return /^https?:/i.test(node.url) ? [new ExternalHyperlink({ link: node.url, children })] : children;
      }
      case 'image': {
        const image = this.images.get(node.url);
        // Nothing is left in its place, and a paragraph that held only this picture is dropped by
        // block.
        if (!image) return [];
        const { type, data, width, height } = image;
        const altText = { name: node.alt ?? '', description: node.alt ?? '', title: node.alt ?? '' };
        return [new ImageRun({ type, data, transformation: { width, height }, altText })];
      }
      default:
        return [];
    }
  }
}
