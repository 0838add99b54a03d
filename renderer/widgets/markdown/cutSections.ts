/** A text of this length is read in one go. */
export const SECTION_LENGTH = 4000;
/** Longer than any ordinary reply: from here on even a single block is cut, where that shows least. */
export const LONG_TEXT = 50_000;
/** Between two lines nobody sees a cut; the words of one line and the columns of a table go together. */
const [LONGEST_BLOCK, LONGEST_LINE, LONGEST_TABLE] = [2000, 6000, 12_000];

/** Notes and addresses that other parts of the text name, and HTML that blank lines do not end. */
const HOLDS_TOGETHER = /^ {0,3}(?:\[[^\]\n]+\]:|<(?:!--(?!.*-->)|pre|script|style|textarea|\?|![A-Z[]))/im;
/** A longer one is cut all the same: better a note without its place than a window that stands still. */
const LONGEST_WHOLE = 100_000;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** After a blank line these may still belong to a list. */
const MAY_GO_ON = /^(?:\s|(?:[-*+]|\d+[.)])(?:\s|$))/;

/** Cuts a long text into parts that mean the same when each is read alone. That costs next to nothing beside reading them. */
export function cutSections(text: string): string[] {
  return cutText(text, text.length > LONG_TEXT).map(({ part }) => part);
}

interface Cut {
  part: string;
  /** How much of the text it stands for. */
  length: number;
  /** What the rest needs before it to go on as the same kind of block. */
  opening: string;
}

/** The same, with what is needed to go on from there when the text grows. */
export function cutText(text: string, isLong: boolean): Cut[] {
  const sections = cutBetweenBlocks(text).map((part) => ({ part, length: part.length, opening: '' }));
  if (!isLong || holdsTogether(text)) return sections;
  return sections.flatMap((section) => {
    const cuts: Cut[] = [];
    let opening = '';
    let rest = section.part;
    for (let cut = cutBlock(rest); cut; cut = cutBlock(rest)) {
      cuts.push({ ...cut, length: cut.length - opening.length });
      opening = cut.opening;
      rest = opening + rest.slice(cut.length);
    }
    return [...cuts, { part: rest, length: rest.length - opening.length, opening: '' }];
  });
}

const holdsTogether = (text: string) => text.length < LONGEST_WHOLE && HOLDS_TOGETHER.test(text);

/** A part is as long as it must be: a list or a piece of code stays whole. */
function cutBetweenBlocks(text: string): string[] {
  if (text.length < 2 * SECTION_LENGTH || holdsTogether(text)) return [text];
  const sections: string[] = [];
  let begin = 0;
  let fence = '';
  let isAfterBlank = false;
  for (let at = 0; at < text.length; ) {
    const next = text.indexOf('\n', at) + 1 || text.length;
    const line = text.slice(at, next).trimEnd();
    const canCut = isAfterBlank && !fence && line !== '' && !MAY_GO_ON.test(line);
    if (canCut && at - begin >= SECTION_LENGTH && text.length - at >= SECTION_LENGTH) {
      sections.push(text.slice(begin, at));
      begin = at;
    }
    fence = fenceAfter(line, fence);
    isAfterBlank = line === '';
    at = next;
  }
  return [...sections, text.slice(begin)];
}

/** The marks that end the code which goes on after this line; "" outside of code. */
function fenceAfter(line: string, fence: string): string {
  const [, marks = '', rest = ''] = FENCE.exec(line) ?? [];
  if (!fence) return marks.startsWith('`') && rest.includes('`') ? '' : marks;
  return marks.startsWith(fence) && rest === '' ? '' : fence;
}

const TABLE_LINE = /^\s*\|?(?:\s*:?-+:?\s*\|)+[\s:|-]*$/;
/** A line that says what the one before it is. */
const MARKS_ONLY = /^[\s\-=|:>#*+.\d]*$/;
const POINT = /^(?:[-*+]|(\d+)[.)])\s/;

/**
 * Cuts off the beginning of a text in which a single block has become too long: code, a table, a list or a paragraph
 * without end. Nothing when there is none. Only whole lines count, as the last one may still be coming.
 */
function cutBlock(text: string): Cut | undefined {
  if (text.length < LONGEST_BLOCK) return undefined;
  let [fence, code, head, before] = ['', '', '', '\n'];
  /** Where the block begins in which the line lies. */
  let begin = 0;
  /** Of the list's last point: many write "1." before each. */
  let number: number | undefined;
  for (let at = 0; at < text.length; ) {
    const end = text.indexOf('\n', at);
    const next = end + 1 || text.length;
    const line = text.slice(at, next);
    const isAfterBlank = before.trim() === '';
    const now = fenceAfter(line.trimEnd(), fence);
    if (!fence && (now || isAfterBlank)) begin = at;
    const length = at - begin;
    const point = fence ? null : POINT.exec(line);
    if (point) number = number === undefined ? Number(point[1] ?? 1) : number + 1;
    else if (!fence && (isAfterBlank ? /^\S/ : /^#/).test(line)) number = undefined;

    if (fence) {
      // Code in a list ends with its point, so there it stays whole.
      if (code && now && end >= 0 && length >= LONGEST_BLOCK)
        return { part: `${text.slice(0, at)}${fence}\n`, length: at, opening: code };
    } else if (head && !isAfterBlank && line.includes('|')) {
      if (end >= 0 && length >= LONGEST_TABLE) return { part: text.slice(0, at), length: at, opening: head };
    } else {
      head = TABLE_LINE.test(line) && before.includes('|') ? before + line : '';
      // A list with blank lines between its points is long as a whole.
      const isLong = length >= LONGEST_BLOCK || (isAfterBlank && at >= 2 * SECTION_LENGTH);
      const canBegin = point || (number === undefined && /^\S/.test(line));
      if (end >= 0 && isLong && canBegin && !MARKS_ONLY.test(line) && !now) {
        const written = point?.[1] ?? '';
        return { part: text.slice(0, at), length: at + written.length, opening: written && String(number) };
      }
    }
    if (next - at >= LONGEST_LINE && !head && (!fence || code)) {
      const to = endOfWords(text, at + SECTION_LENGTH, next);
      if (!fence) return { part: text.slice(0, to), length: to, opening: '' };
      return { part: `${text.slice(0, to)}\n${fence}\n`, length: to, opening: code };
    }
    if (!fence && now) code = /^\s/.test(line) ? '' : line;
    fence = now;
    before = line;
    at = next;
  }
  return undefined;
}

/** After a sentence, else between two words, and outside of bold words and code if that can be. */
function endOfWords(text: string, from: number, to: number): number {
  const near = text.slice(from, Math.min(to, from + 1000));
  const line = text.slice(text.lastIndexOf('\n', from) + 1, from);
  const ends = [/[。！？]|[.!?] /g, /\s/g].flatMap((mark) =>
    [...near.matchAll(mark)].map(({ index, 0: found }) => index + found.length),
  );
  const isOutside = (end: number) =>
    ['**', '`'].every((mark) => (line + near.slice(0, end)).split(mark).length % 2 === 1);
  return from + (ends.find(isOutside) ?? ends[0] ?? 0);
}

/** Whether a part goes on with the block in which the one before it was cut. */
export function isSameBlock(before: string | undefined, part: string): boolean {
  return before !== undefined && part !== '' && !part.startsWith('\n') && !/\n\s*\n$/.test(before.slice(-20));
}
