/**
 * An HTML text with something else in place of each of its tags, and without scripts and styles, which no page shows.
 * Character references stay as they are.
 */
export function stripTags(html: string, replacement = ''): string {
  // Only up to the last ">": a text full of "<" would be walked to its end from each of them.
  const end = html.lastIndexOf('>') + 1;
  const shown = withoutScripts(html.slice(0, end), replacement);
  return shown.replace(/<[^>]+>/g, replacement) + html.slice(end);
}

/** A script without an end stays: whoever writes about "<script>" means the word. */
function withoutScripts(html: string, replacement: string): string {
  const opening = /<(script|style)\b[^>]*>/gi;
  let shown = '';
  let at = 0;
  for (let found = opening.exec(html); found; found = opening.exec(html)) {
    const closing = new RegExp(`</${found[1]}[^>]*>`, 'gi');
    closing.lastIndex = opening.lastIndex;
    if (!closing.exec(html)) break;
    shown += html.slice(at, found.index) + replacement;
    at = opening.lastIndex = closing.lastIndex;
  }
  return shown + html.slice(at);
}
