import { isHidden } from './clips';
import type { RuntimeSettings } from './RuntimeSettings';

/**
 * Shows decoded pictures in the place of videos: a browser finds neither every frame nor every codec.
 * The element stays and takes each picture as its poster, so all styles and tweens on it hold.
 */
export function videoPictures({
  videos = [],
  fps = 30,
  start,
}: RuntimeSettings): (time: number) => Promise<void> {
  const images = new Map<string, HTMLImageElement>();
  const loading = new Map<string, Promise<boolean>>();
  const load = (address: string): Promise<boolean> => {
    const known = loading.get(address);
    if (known) return known;
    const loaded = new Promise<boolean>((done) => {
      const image = new Image();
      image.onload = () => done(true);
      image.onerror = () => done(false);
      image.src = address;
      // Holding the picture keeps it in memory until the element has taken it.
      images.set(address, image);
    });
    loading.set(address, loaded);
    return loaded;
  };
  const forget = (address: string): void => {
    loading.delete(address);
    images.delete(address);
  };

  return async (time) => {
    const frame = Math.round((time - start) * fps);
    const wanted = new Set<string>();
    await Promise.all(
      videos.map(async ({ media, first, last }) => {
        const element = document.querySelector(`[data-film-media="${media}"]`);
        if (!element || frame < first || isHidden(element)) return;
        const address = (number: number): string => `/_film/picture/${media}/${Math.min(number, last)}`;
        const now = address(frame);
        wanted.add(now);
        if (element.getAttribute('poster') !== now) {
          // A picture asked for ahead of time may have been refused.
          if (!(await load(now))) {
            forget(now);
            if (!(await load(now))) throw new Error(`No picture ${frame} of video ${element.id || media}`);
          }
          element.setAttribute('poster', now);
        }
        const next = address(frame + 1);
        wanted.add(next);
        void load(next);
      }),
    );
    for (const address of loading.keys()) if (!wanted.has(address)) forget(address);
  };
}
