/** The lines of a document's header as keys and values; comments and lines without a colon are left out. */
export function parseFrontmatterPairs(yaml: string): [key: string, value: string][] {
  return yaml
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !line.startsWith('#') && line.includes(':'))
    .map((line) => {
      const colon = line.indexOf(':');
      return [line.slice(0, colon).trim(), line.slice(colon + 1).trim()];
    });
}
