import { toPageUrl } from '../../../../common/assets';
import type { FontCatalogEntry } from '../../../../common/compositions';
import { canShowFont } from './fontWall';

/** What a catalog font is called on this page. Under its own name it would change the texts of the studio, too. */
export const sampleFamily = ({ fontId }: Pick<FontCatalogEntry, 'fontId'>) =>
  JSON.stringify(`sample ${fontId}`);

/** A rule for each font whose letters are here. They load when they come into sight. */
export function sampleFontFaces(entries: readonly FontCatalogEntry[]): string {
  return entries
    .filter(canShowFont)
    .map((entry) => {
      const weight = pickPreviewWeight(entry);
      // Once the full package is here the same address gives another file.
      const version = entry.fullFontInstalled ? '?full' : '';
      const url = toPageUrl(`bundledfont://${encodeURIComponent(entry.fontId)}/${weight}${version}`);
      return `@font-face { font-family: ${sampleFamily(entry)}; font-style: normal; font-weight: ${weight}; font-display: swap; src: url("${url}") format("woff2"); }`;
    })
    .join('\n');
}

/** The weight that is closest to a usual text, among those that are here. */
export function pickPreviewWeight({ weights, fullFontInstalled }: FontCatalogEntry): number {
  const here = weights.filter(({ bundled, style }) => (bundled || fullFontInstalled) && style === 'normal');
  const usual = [400, 500].find((weight) => here.some((one) => one.weight === weight));
  return usual ?? here[0]?.weight ?? 400;
}
