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
  return withSubPages(workspace, unwrapped(text), [workspace.page]);
}

/** A page wrapped in a `template` as a whole shows nothing by itself. */
function unwrapped(text: string): string {
  const inner = insideLoneTemplate(text);
  if (!inner) return text;
  return `<!doctype html><html><head></head><body>${text.slice(inner.start, inner.end)}</body></html>`;
}

async function withSubPages(workspace: Workspace, text: string, chain: string[]): Promise<string> {
  const edits = new TextEdits();
  for (const { attributes, content } of readElements(text)) {
    const address = attributes['data-composition-src'];
    if (address && content) edits.replace(content, await readSubPage(workspace, address, chain));
  }
  return edits.apply(text);
}

/** What a sub-page puts into its element, the pages in it included. */
export async function readSubPage(
  workspace: Workspace,
  address: string,
  chain = [workspace.page],
): Promise<string> {
  const place = resolveAddress(workspace, address);
  if (place.kind !== 'file') throw new Problem(`The sub-page "${address}" is missing`);
  if (chain.includes(place.file)) throw new Problem(`The sub-page "${address}" contains itself`);
  const page = await readRegularText(place.file);
  const inner = insideLoneTemplate(page);
  const body = inner ? page.slice(inner.start, inner.end) : page.replace(/<!doctype[^>]*>/i, '');
  return withSubPages(workspace, body, [...chain, place.file]);
}
