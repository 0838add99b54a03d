/** The "@" word that ends at the caret, while it is being typed. */
export function findSpokenMention(text: string, caret: number): { at: number; query: string } | undefined {
  const typed = text.slice(0, caret);
  const at = typed.lastIndexOf('@');
  const query = typed.slice(at + 1);
  return at < 0 || /\s/.test(query) ? undefined : { at, query };
}
