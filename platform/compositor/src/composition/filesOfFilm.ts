import { namedFiles, readComposition } from './Composition';
import { readElements } from './pageElements';
import { readPage } from './readPage';
import { resolveAddress } from './resolveAddress';
import { openWorkspace } from './Workspace';

/**
 * What the film of a workspace is made of: the text of its page with the sub-pages in place, and the files on this
 * machine that it names. `missing` are the addresses of pictures, films and sounds that are not there; it can't be
 * rendered without them. Fails for a page that cannot be read.
 */
export async function filesOfFilm(
  folder: string,
): Promise<{ page: string; files: string[]; missing: string[] }> {
  const workspace = openWorkspace(folder);
  const page = await readPage(workspace);
  const { media = [], files = [] } = readComposition(page) ?? {};
  const elements = readElements(page);
  const styles = elements.flatMap(({ tag, attributes }) =>
    tag === 'link' && attributes.rel === 'stylesheet' ? (attributes.href ?? []) : [],
  );
  const films = media.map(({ address }) => address);
  const places = new Map(
    [...films, ...files, ...styles].map((address) => [address, resolveAddress(workspace, address)]),
  );
  const named = [...places.values()].flatMap((place) => (place.kind === 'file' ? place.file : []));
  // Scripts may come with the program.
  const pictures = elements.flatMap((element) => (element.tag === 'script' ? [] : namedFiles(element, page)));
  const missing = [...films, ...pictures].filter((address) => places.get(address)?.kind === 'missing');
  return { page, files: [...new Set(named)], missing: [...new Set(missing)] };
}
