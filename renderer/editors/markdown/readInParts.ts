import type { Nodes, Root } from 'mdast';

/** In letters. A parser looks back and forth over all that it has read: it is quickest with a few pages at a time. */
const PART = 4000;

/**
 * Reads a text as `read` does, and quicker if it is long. It is cut only where whatever stands before has come to
 * its end, and not at all if one part could say what another means.
 */
export function readInParts(source: string, read: (text: string) => Root): Root {
  const text = withoutOpenHeader(source);
  // No reader counts the sign with which some files begin.
  const parts = hasFarEffects(text) ? [text] : cut(text.replace(/^\ufeff/, ''));
  if (parts.length < 2) return read(text);
  const root: Root = { type: 'root', children: [] };
  let [line, offset] = [0, 0];
  let count = 1;
  for (let index = 0; index < parts.length; ) {
    const part = parts.slice(index, index + count).join('');
    const isEnd = index + count >= parts.length;
    // Open code in a list would take the empty lines at the end for its own.
    const { children } = read(isEnd ? part : part.replace(/\n+$/, '\n'));
    const last = children.at(-1);
    if (!isEnd && last?.type === 'code' && isOpenCode(part.slice(startOf(last)))) {
      // Only its last line ends it, wherever that is.
      count *= 2;
      continue;
    }
    for (const node of children) move(node, line, offset);
    root.children.push(...children);
    line += part.split('\n').length - 1;
    offset += part.length;
    index += count;
    count = 1;
  }
  return root;
}

/** To the parser, a line on top begins a header even if nothing ends it, and there would be no list in the whole text. */
function withoutOpenHeader(text: string): string {
  return /\n---[ \t]*(?:\n|$)/.test(text) ? text : text.replace(/^(\ufeff?)---(?=[ \t]*\n)/, '$1***');
}

/** Whether a text ends within a block of code with which it begins. All that is written behind would belong to it. */
export function isOpenCode(text: string): boolean {
  return /^ {0,3}((`)`{2,}(?!.*`)|(~)~{2,})(?![\s\S]*\n {0,3}\1(?:\2|\3)*\s*$)/.test(text);
}

/** Definitions of links and notes count everywhere, and some HTML goes on across empty lines. */
function hasFarEffects(text: string): boolean {
  return (
    text.length < 2 * PART || text.includes(']:') || /<(?:[!?]|(?:pre|script|style|textarea)\b)/i.test(text)
  );
}

function cut(text: string): string[] {
  const parts: string[] = [];
  const header = /^---[ \t]*\n[\s\S]*?\n---[ \t]*(?:\n|$)/.exec(text)?.[0].length ?? 0;
  let start = 0;
  // Titles and words at the start of a line end any list or quote before them.
  for (const { index } of text.matchAll(/(?<=\n\n)(?:#{1,6} |\p{L})/gu)) {
    if (index < header || index - start < PART) continue;
    parts.push(text.slice(start, index));
    start = index;
  }
  return [...parts, text.slice(start)];
}

const startOf = (node: Nodes) => node.position!.start.offset! - node.position!.start.column + 1;

function move(node: Nodes, lines: number, letters: number): void {
  for (const point of node.position ? [node.position.start, node.position.end] : []) {
    point.line += lines;
    point.offset! += letters;
  }
  if ('children' in node) for (const child of node.children) move(child, lines, letters);
}
