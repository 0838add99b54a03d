import { useEffect, useMemo, useState } from 'react';
import { type AspectBucket, classifyAspectBucket } from './masonry';
import { mediaPageUrl } from './mediaAddress';

/** A picture that takes longer gets a square frame: the wall must not wait for it, nor move when it comes. */
const LONGEST_WAIT_MS = 3000;

export type PictureShapes = ReadonlyMap<string, AspectBucket>;

/**
 * The frames that published pictures need, by the ids of their items; those of a page come together. An item without
 * an address has words alone, for which a low frame does.
 */
export function usePictureShapes<Item extends { id: string | number }>(
  pages: readonly (readonly Item[])[],
  urlOf: (item: Item) => string | undefined,
): { shapes: PictureShapes; isMeasuring: boolean } {
  const [measured, setMeasured] = useState<PictureShapes>(new Map());
  const missing = pages.flat().filter((item) => urlOf(item) && !measured.has(String(item.id)));
  const names = missing.map(({ id }) => id).join(' ');

  // biome-ignore lint/correctness/useExhaustiveDependencies: `names` says which are missing
  useEffect(() => {
    if (missing.length === 0) return;
    let isGone = false;
    const answers = missing.map(async (item) => [String(item.id), await measureShape(urlOf(item)!)] as const);
    void Promise.all(answers).then((found) => {
      if (!isGone) setMeasured((known) => new Map([...known, ...found]));
    });
    return () => {
      isGone = true;
    };
  }, [names]);

  const shapes = useMemo(() => {
    const wordsAlone = pages.flat().filter((item) => !urlOf(item));
    return new Map([...measured, ...wordsAlone.map(({ id }) => [String(id), 'wide'] as const)]);
  }, [pages, measured, urlOf]);
  return { shapes, isMeasuring: missing.length > 0 };
}

/** Square when it cannot be loaded. */
export async function measureShape(url: string): Promise<AspectBucket> {
  const picture = new Image();
  // As it is asked for when it is shown, so that it is loaded once.
  picture.referrerPolicy = 'no-referrer';
  picture.src = mediaPageUrl(url, true);
  await new Promise<unknown>((done) => {
    picture.onload = done;
    picture.onerror = done;
    setTimeout(done, LONGEST_WAIT_MS);
  });
  return classifyAspectBucket(picture.naturalWidth, picture.naturalHeight);
}
