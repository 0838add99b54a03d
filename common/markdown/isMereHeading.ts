/** Documents begin with a heading, and with nobody's words. An empty text has not even that. */
export function isMereHeading(text: string): boolean {
  return /^\s*(?:#[^\n]*\s*)?$/.test(text);
}
