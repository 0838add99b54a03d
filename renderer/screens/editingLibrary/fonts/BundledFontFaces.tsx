import { memo } from 'react';
import { toPageUrl } from '../../../../common/assets';
import type { FontCatalogEntry } from '../../../../common/compositions';
import { canShowFont } from './fontWall';

/** Declares each font whose letters are here. They load when they are first shown. */
export const BundledFontFaces = memo(function BundledFontFaces({
  entries,
}: {
  entries: readonly FontCatalogEntry[];
}) {
  const rules = entries.filter(canShowFont).map((entry) => {
    const weight = pickBundledPreviewWeight(entry);
    return `@font-face { font-family: ${sampleFamily(entry)}; font-style: normal; font-weight: ${weight}; font-display: swap; src: url("${bundledFontUrl(entry, weight)}") format("woff2"); }`;
  });
  return rules.length > 0 && <style>{rules.join('\n')}</style>;
});

/** What a catalog font is called on this page. Under its own name it would change the texts of the studio, too. */
export const sampleFamily = ({ fontId }: Pick<FontCatalogEntry, 'fontId'>) =>
  JSON.stringify(`sample ${fontId}`);

/** Once the full package is here the same font is another file. */
function bundledFontUrl({ fontId, fullFontInstalled }: FontCatalogEntry, weight: number): string {
  const version = fullFontInstalled ? '?full' : '';
  return toPageUrl(`bundledfont://${encodeURIComponent(fontId)}/${weight}${version}`);
}

/** The weight that is closest to a usual text, among those that are here. */
export function pickBundledPreviewWeight({ weights, fullFontInstalled }: FontCatalogEntry): number {
  const here = weights.filter(({ bundled, style }) => (bundled || fullFontInstalled) && style === 'normal');
  const usual = [400, 500].find((weight) => here.some((one) => one.weight === weight));
  return usual ?? here[0]?.weight ?? 400;
}
