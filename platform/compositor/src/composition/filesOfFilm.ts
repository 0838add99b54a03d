import { readComposition } from './Composition';
import { readElements } from './pageElements';
import { readPage } from './readPage';
import { resolveAddress } from './resolveAddress';
import { openWorkspace } from './Workspace';

/**
 * What the film of a workspace is made of: the text of its page with the sub-pages in place, and the files on this
 * machine that it names. `missing` are the addresses of films and sounds that are not there; it can't be rendered without
 * them. Fails for a page that cannot be read.
 */
export async function filesOfFilm(
  folder: string,
): Promise<{ page: string; files: string[]; missing: string[] }> {
  const workspace = openWorkspace(folder);
  const page = await readPage(workspace);
  const { media = [], files = [] } = readComposition(page) ?? {};
  const styles = readElements(page).flatMap(({ tag, attributes }) =>
    tag === 'link' && attributes.rel === 'stylesheet' ? (attributes.href ?? []) : [],
  );
  const named = [...media.map(({ address }) => address), ...files, ...styles].flatMap((address) => {
    const place = resolveAddress(workspace, address);
    return place.kind === 'file' ? place.file : [];
  });
  const missing = media.flatMap(({ address }) =>
    resolveAddress(workspace, address).kind === 'missing' ? address : [],
  );
  return { page, files: [...new Set(named)], missing: [...new Set(missing)] };
}
