/** Documents begin with a heading, and with nobody's words. An empty text has not even that. */
export function isMereHeading(text: string): boolean {
  const words = text.trim();
  return !words || (words.startsWith('#') && !words.includes('\n'));
}
