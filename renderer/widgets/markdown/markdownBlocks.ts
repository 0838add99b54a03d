import type { Root } from 'mdast';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { MARKDOWN_DIALECT } from '../../../platform/markdown';
import { cutText, LONG_TEXT, SECTION_LENGTH } from './cutSections';

/** A growing text, cut where no later word can change what came before. */
export interface MarkdownBlocks {
  /** The last one may still grow. */
  blocks: readonly string[];
  /** How much of the text the finished ones hold. */
  finished: string;
  /** What the rest needs before it when the last finished one was cut in its middle. */
  opening?: string;
  /** Notes and addresses at the end of a text that is only whole together with it. */
  hasReferences: boolean;
}

const reader = unified().use(remarkParse).use(MARKDOWN_DIALECT).freeze();

/** Reads only what came after the blocks that were finished before, so that a long reply costs no more than a short one. */
export function splitMarkdown(text: string, before?: MarkdownBlocks): MarkdownBlocks {
  const known = before && text.startsWith(before.finished) ? before : undefined;
  const { finished = '', opening = '' } = known ?? {};
  const rest = opening + text.slice(finished.length);
  // A line that has words by now begins no other block any more.
  const last = known?.blocks.at(-1) ?? '';
  const isLong = text.length > LONG_TEXT;
  const isWhole = !isLong || rest.length < SECTION_LENGTH;
  if (isWhole && /\p{L}{2}.*$/u.test(last) && rest.startsWith(last) && !rest.includes('\n', last.length)) {
    return { ...known!, blocks: known!.blocks.with(-1, rest) };
  }
  const blocks = known ? known.blocks.slice(0, -1) : [];
  // Much that came at once is not read at once.
  const done = cutText(rest, isLong).slice(0, -1);
  if (done.length > 0) {
    const length = done.reduce((sum, cut) => sum + cut.length, -opening.length);
    return splitMarkdown(text, {
      blocks: [...blocks, ...done.map(({ part }) => part), ''],
      finished: text.slice(0, finished.length + length),
      opening: done.at(-1)!.opening,
      hasReferences: known?.hasReferences ?? false,
    });
  }
  const { children } = reader.parse(rest) as Root;
  let end = 0;
  // A bare number may be the next point of the list before it.
  const open = /(^|\n)\s*\d+$/.test(rest) ? 2 : 1;
  for (const { position } of children.slice(0, -open)) {
    const next = position!.end.offset!;
    blocks.push(rest.slice(end, next));
    end = next;
  }
  return {
    blocks: [...blocks, rest.slice(end)],
    finished: end > 0 ? text.slice(0, finished.length + end - opening.length) : finished,
    opening: end > 0 ? '' : opening,
    hasReferences:
      known?.hasReferences ||
      children.some(({ type }) => type === 'definition' || type === 'footnoteDefinition'),
  };
}

/**
 * The last block of a text that is still being written, without what would look like something else for a moment:
 * a star before its bold words have ended, half an address, the head of a table before its line.
 */
export function closeOpenMarks(block: string): string {
  const fences = block.match(/^\s*(```|~~~)/gm)?.length ?? 0;
  if (fences % 2 === 1) return block;
  if (/^\s*\|[^\n]*(\n[|:\s-]*)?$/.test(block)) return '';
  // "-" under a line would make a heading of it, and is the start of a list.
  const lines = block.replace(/\n\s*(?:[-=*+]+|\d+\.?|#+|>)\s*$/, '');
  const at = lines.lastIndexOf('\n\n') + 1;
  return lines.slice(0, at) + closeInline(lines.slice(at));
}

function closeInline(text: string): string {
  const whole = text.replace(/!?\[([^\]\n]*)(\]\([^)\n]*)?$/, (mark, words) =>
    mark.startsWith('!') ? '' : words,
  );
  const code = whole.match(/`/g)?.length ?? 0;
  if (code % 2 === 1) return `${whole}\``;
  const open = whole.replace(/`[^`]*`/g, '').match(/\*\*/g)?.length ?? 0;
  // Half of two stars has come.
  const words = whole.replace(/(^|[^*])\*$/, '$1');
  if (open % 2 === 0) return words;
  return words.endsWith('**') ? words.slice(0, -2) : `${words.trimEnd()}**`;
}
