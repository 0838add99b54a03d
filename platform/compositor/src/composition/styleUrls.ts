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
  const pictures: string[] = [];
  replaceStyleUrls(css, (address, isPicture) => {
    if (isPicture) pictures.push(address);
    return undefined;
  });
  return pictures;
}
