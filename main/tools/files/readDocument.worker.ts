/*
 * Answers a file's path with one string per page or slide. A PDF is opened by its path and read
 * page by page; what has another ending is read whole and unpacked as a deck.
 */
import { readFile } from 'node:fs/promises';
import { answerProcess } from '../../../platform/workers';
import { openPdf } from './openPdf';
import { readSlideTexts } from './readSlideTexts';
import { withoutRadicals } from './withoutRadicals';

/** The texts of the pages or slides. */
answerProcess('The document cannot be read', async ({ file }: { file: string }): Promise<string[]> => {
  return /\.pdf$/i.test(file) ? readPdfTexts(file) : readSlideTexts(await readFile(file));
});

async function readPdfTexts(file: string): Promise<string[]> {
  const document = await openPdf(file);
  const pages: string[] = [];
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number);
    const { items } = await page.getTextContent();
    // Items without `str` hold no letters. "Ab" with hasEOL, then "c", gives "Ab\nc".
    const text = items.map((item) => ('str' in item ? `${item.str}${item.hasEOL ? '\n' : ''}` : '')).join('');
    // An empty page is kept, or later ones would get wrong numbers.
    pages.push(withoutRadicals(text));
    page.cleanup();
  }
  return pages;
}
