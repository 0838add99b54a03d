/*
 * Offers the page in the studio's tab as text with its links, or as an outline of its elements.
 * Either tool builds the whole text on each call and lets cut take one part from it.
 */
import { z } from 'zod';
import { outlinePage } from '../page/outlinePage';
import { readPageText } from '../page/readPageText';
import { type BrowserTool, defineTool } from './BrowserTool';

/** About 8000 words: what a model reads in one go. */
const LONGEST_TEXT = 20_000;

const from = z.number().int().min(0).optional().describe('Where to go on in a long page');

const getWebContent = defineTool({
  name: 'get_web_content',
  description: 'The text of the page, and where its links lead.',
  input: z.object({ from }),
  async run({ from }, { tab }) {
    // Read anew for each part, so an offset from an earlier answer fits only while the page stays
    // the same.
    const { title, url, text, links } = await tab.run(readPageText);
    const list = links.map(({ text, url }) => `- ${text}: ${url}`).join('\n');
    return cut(`# ${title}\n${url}\n\n${text}\n\n## Links\n${list}`, from);
  },
});

const readPage = defineTool({
  name: 'read_page',
  description:
    'The page as an accessibility tree: what can be pressed and filled in, with the CSS selectors for click_element and fill_input.',
  input: z.object({ from }),
  run: async ({ from }, { tab }) => cut(await tab.whileHere(() => outlinePage(tab)), from),
});

/**
 * Of 45000 characters, from 0 gives the first 20000 and a note that 25000 more follow from 20000;
 * from 40000 gives the last 5000 without a note. An offset past the end gives an empty text.
 */
function cut(text: string, from = 0): string {
  const end = from + LONGEST_TEXT;
  const part = text.slice(from, end);
  return end < text.length
    ? `${part}\n\n(${text.length - end} more characters: go on with "from" ${end}.)`
    : part;
}

export const readingTools: BrowserTool[] = [getWebContent, readPage];
