import { mediaPageUrl } from '../mediaAddress';

/** How long a sound lasts, in seconds, read from its head alone; 0 when that does not say. */
export function measureSound(url: string): Promise<number> {
  return new Promise((resolve) => {
    const reader = new Audio();
    const finish = () => {
      const { duration } = reader;
      resolve(Number.isFinite(duration) ? duration : 0);
      // Lets the file go.
      reader.removeAttribute('src');
      reader.load();
    };
    reader.onloadedmetadata = finish;
    reader.onerror = finish;
    reader.preload = 'metadata';
    reader.src = mediaPageUrl(url);
  });
}
