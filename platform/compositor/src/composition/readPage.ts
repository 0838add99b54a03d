import { readRegularText } from '../../../files';
import { messageOf, Problem } from '../Problem';
import { insideLoneTemplate, readElements, TextEdits } from './pageElements';
import { resolveAddress } from './resolveAddress';
import { readOwnText, type Workspace } from './Workspace';

/** The workspace's page with its sub-pages in place: one text, read once. */
export async function readPage(workspace: Workspace): Promise<string> {
  const text = await readOwnText(workspace, 'index.html').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') throw new Problem(`There is no index.html in ${workspace.root}`);
    throw new Problem(`The page ${workspace.page} cannot be read: ${messageOf(error)}`);
  });
  return withSubPages(workspace, unwrapped(text), wayFrom(workspace));
}

/** How a sub-page was come to, and how much all of them may still hold together. */
interface Way {
  chain: string[];
  room: { signs: number };
}

/** Ten pages that show the next ten times each would make a text without an end. */
const MOST_SIGNS = 200e6;
const FEWEST_OF_PAGE = 100e3;

const wayFrom = ({ page }: Workspace): Way => ({ chain: [page], room: { signs: MOST_SIGNS } });

/** A page wrapped in a `template` as a whole shows nothing by itself. */
function unwrapped(text: string): string {
  const inner = insideLoneTemplate(text);
  if (!inner) return text;
  return `<!doctype html><html><head></head><body>${text.slice(inner.start, inner.end)}</body></html>`;
}

async function withSubPages(workspace: Workspace, text: string, way: Way): Promise<string> {
  const edits = new TextEdits();
  for (const { attributes, content } of readElements(text)) {
    const address = attributes['data-composition-src'];
    if (address && content) edits.replace(content, await readSubPage(workspace, address, way));
  }
  return edits.apply(text);
}

/** What a sub-page puts into its element, the pages in it included. */
export async function readSubPage(
  workspace: Workspace,
  address: string,
  { chain, room } = wayFrom(workspace),
): Promise<string> {
  const place = resolveAddress(workspace, address);
  if (place.kind !== 'file') throw new Problem(`The sub-page "${address}" is missing`);
  if (chain.includes(place.file)) throw new Problem(`The sub-page "${address}" contains itself`);
  const page = await readRegularText(place.file);
  room.signs -= Math.max(page.length, FEWEST_OF_PAGE);
  if (room.signs < 0) throw new Problem('The sub-pages are too many, or too large');
  const inner = insideLoneTemplate(page);
  const body = inner ? page.slice(inner.start, inner.end) : page.replace(/<!doctype[^>]*>/i, '');
  return withSubPages(workspace, body, { chain: [...chain, place.file], room });
}
