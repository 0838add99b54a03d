import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';

/**
 * Makes printed notes fit their page. The library gives it the width of an upright slide, which cuts the text off at the
 * right, and letters so large that a few hundred fill it; it has an option for neither.
 */
export function fitNotes(deck: Uint8Array): Uint8Array {
  const parts = unzipSync(deck);
  const change = (path: string, pattern: RegExp, text: string) => {
    parts[path] = strToU8(strFromU8(parts[path]!).replace(pattern, text));
  };
  change('ppt/presentation.xml', /<p:notesSz [^>]*>/, '<p:notesSz cx="6858000" cy="9144000"/>');
  for (const path of Object.keys(parts)) {
    if (!/^ppt\/notesSlides\/[^/]+\.xml$/.test(path)) continue;
    // Presentation programs may show a line break within a text as a blank.
    change(path, /(?<=<a:t>[^<]*)\r?\n/g, '</a:t></a:r></a:p><a:p><a:r><a:rPr lang="en-US" dirty="0"/><a:t>');
    change(path, /<a:rPr /g, '<a:rPr sz="1200" ');
  }
  return zipSync(parts);
}
