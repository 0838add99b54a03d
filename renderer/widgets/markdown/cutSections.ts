/** A text of this length is read in one go. */
export const SECTION_LENGTH = 4000;

/** Notes and addresses that other parts of the text name, and HTML that blank lines do not end. */
const HOLDS_TOGETHER = /^ {0,3}(?:\[[^\]\n]+\]:|<(?:!--(?!.*-->)|pre|script|style|textarea|\?|![A-Z[]))/im;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** After a blank line these may still belong to a list. */
const MAY_GO_ON = /^(?:\s|(?:[-*+]|\d+[.)])(?:\s|$))/;

/**
 * Cuts a long text between blocks that mean the same when each part is read alone. That costs next to nothing beside
 * reading them. A part is as long as it must be: a list or a piece of code stays whole.
 */
export function cutSections(text: string): string[] {
  if (text.length < 2 * SECTION_LENGTH || HOLDS_TOGETHER.test(text)) return [text];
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
    const [, marks = '', rest = ''] = FENCE.exec(line) ?? [];
    if (!fence) fence = marks.startsWith('`') && rest.includes('`') ? '' : marks;
    else if (marks.startsWith(fence) && rest === '') fence = '';
    isAfterBlank = line === '';
    at = next;
  }
  return [...sections, text.slice(begin)];
}
