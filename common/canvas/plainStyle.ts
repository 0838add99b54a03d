/** What a style may say with a function. All others can name an address, and a node would load it by being drawn. */
const HARMLESS = /^(calc|min|max|clamp|rgba?|hsla?|oklch|color-mix|var|translate[XY]?|scale|rotate)$/i;

/** The style that a stored node or link is drawn with: the file keeps what it says, the page loads nothing for it. */
export function plainStyle<Style extends object>(style: Style): Style {
  const entries = Object.entries(style);
  const plain = entries.filter(([, value]) => isPlain(value));
  return plain.length === entries.length ? style : (Object.fromEntries(plain) as Style);
}

function isPlain(value: unknown): boolean {
  if (typeof value !== 'string') return true;
  // Written with "\", the name of a function looks like another one.
  return (
    !value.includes('\\') &&
    [...value.matchAll(/([\w-]*)\(/g)].every(([, name]) => !name || HARMLESS.test(name))
  );
}
