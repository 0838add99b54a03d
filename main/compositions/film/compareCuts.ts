/*
 * Tells what changes in length, captions and media when one page replaces another. Each page is
 * reduced to its seconds and its timed texts, and the two lists are then compared; the media are
 * compared separately by file.
 */
import { type CaptionChange, type FilmChange, isUntouchedComposition } from '../../../common/compositions';
import { findRoot, readElements } from '../../../platform/compositor';
import { wordsOf } from '../effects/captionGroups';
import { compareMedia } from './compareMedia';

/** What becomes of the film of a workspace when `next` takes the place of its page. */
export async function compareCuts(workspace: string, page: string, next: string): Promise<FilmChange> {
  // The untouched template counts as an empty page, so what the next page holds is new and there
  // is no earlier length.
  const old = isUntouchedComposition(page) ? '' : page;
  const [before, after] = [readPage(old), readPage(next)];
  return {
    before: before.seconds,
    after: after.seconds,
    captions: compareCaptions(before.captions, after.captions),
    ...(await compareMedia(workspace, old, next)),
  };
}

interface Caption {
  id?: string;
  at: number;
  words: string;
}

function readPage(html: string): { seconds?: number; captions: Caption[] } {
  const elements = readElements(html);
  const timed = elements.filter(({ attributes }) => attributes['data-start'] !== undefined);
  // A timed element with another timed element inside is a scene. Its words are those of the
  // captions within, which would otherwise be counted twice.
  const scenes = new Set(timed.flatMap(({ parent }) => parentsFrom(parent)));
  return {
    seconds: Number(findRoot(elements)?.attributes['data-duration']) || undefined,
    captions: timed.flatMap((element) => {
      const words = scenes.has(element) ? '' : wordsOf(html, element);
      const { id, 'data-start': start } = element.attributes;
      return words ? { id, at: Number.parseFloat(start ?? '') || 0, words } : [];
    }),
  };
}

type Element = ReturnType<typeof readElements>[number];

function parentsFrom(element: Element | undefined): Element[] {
  return element ? [element, ...parentsFrom(element.parent)] : [];
}

/** Captions that only move are none of them. */
function compareCaptions(old: readonly Caption[], next: readonly Caption[]): CaptionChange[] {
  const left = [...old];
  const take = (isWanted: (caption: Caption) => boolean) => {
    const at = left.findIndex(isWanted);
    return at < 0 ? undefined : left.splice(at, 1)[0];
  };
  // Equal words are paired off first, and each old caption can be taken once. If this were mixed
  // with the search below, a changed caption could take by its time an old one that a later,
  // unchanged caption still needs.
  const changed = next.filter(({ words }) => !take((caption) => caption.words === words));
  const changes = changed.map(({ id, at, words }) => {
    const before = take((caption) => (id ? caption.id === id : caption.at === at))?.words;
    return { at, ...(before && { before }), after: words };
  });
  // Whatever no new caption has claimed is gone from the film.
  const gone = left.map(({ at, words }) => ({ at, before: words }));
  return [...changes, ...gone].sort((one, other) => one.at - other.at);
}
