/** Comments, and rules that fetch fonts or further sheets. */
const NO_PICTURES = /(\/\*[\s\S]*?\*\/|@font-face\s*{[^}]*}|@import[^;]*;?)/gi;

/** Puts other addresses into a style text; where `replace` answers none, the old one stays. */
export function replaceStyleUrls(
  css: string,
  replace: (address: string, isPicture: boolean) => string | undefined,
): string {
  return css
    .split(NO_PICTURES)
    .map((part, index) =>
      part.replace(/url\(\s*(?:"([^"]*)"|'([^']*)'|([^)\s]*))\s*\)/gi, (whole, double, single, bare) => {
        const address = replace(double ?? single ?? bare, index % 2 === 0);
        return address === undefined ? whole : `url('${address}')`;
      }),
    )
    .join('');
}

export function stylePictures(css: string): string[] {
  return styleUrls(css).flatMap(({ address, isPicture }) => (isPicture ? address : []));
}

/** The addresses of the sheets that a style text takes in. */
export function importedSheets(css: string): string[] {
  const rules = css
    .replace(/\/\*[\s\S]*?\*\//g, '')
    .matchAll(/@import\s*(?:url\(\s*)?(?:"([^"]*)"|'([^']*)'|([^"'\s;)]+))/gi);
  return [...rules].map(([, double, single, bare = '']) => double ?? single ?? bare);
}

interface StyleUrl {
  address: string;
  /** False for fonts and further sheets. */
  isPicture: boolean;
}

/** All addresses that a style text names. */
export function styleUrls(css: string): StyleUrl[] {
  const found: StyleUrl[] = [];
  replaceStyleUrls(css, (address, isPicture) => {
    found.push({ address, isPicture });
    return undefined;
  });
  return found;
}
