import { isMedia, mediaAddress, namedFiles } from './Composition';
import { readElements } from './pageElements';
import { resolveAddress } from './resolveAddress';
import { openWorkspace } from './Workspace';

export interface PageMedium {
  kind: 'picture' | 'film' | 'sound';
  /** A path, or an address of the web. */
  source: string;
}

/** What a page would show and play if it lay in the workspace of this folder; what is missing there is left out. */
export function mediaOfPage(folder: string, page: string): PageMedium[] {
  const workspace = openWorkspace(folder);
  const elements = readElements(page);
  const named = elements.flatMap((element) => {
    if (element.tag === 'script') return [];
    const kind = element.tag === 'video' ? ('film' as const) : ('sound' as const);
    const own = isMedia(element) ? [{ kind, address: mediaAddress(element, elements) }] : [];
    return [...own, ...namedFiles(element, page).map((address) => ({ kind: 'picture' as const, address }))];
  });
  return named.flatMap(({ kind, address }) => {
    const place = resolveAddress(workspace, address);
    if (place.kind === 'file') return { kind, source: place.file };
    return place.kind === 'remote' ? { kind, source: place.url } : [];
  });
}
