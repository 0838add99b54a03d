/** An HTML text with something else in place of each of its tags. Character references stay as they are. */
export function stripTags(html: string, replacement = ''): string {
  // Only up to the last ">": a text full of "<" would be walked to its end from each of them.
  const end = html.lastIndexOf('>') + 1;
  return html.slice(0, end).replace(/<[^>]+>/g, replacement) + html.slice(end);
}
