import { useEffect, useState } from 'react';
import { captureVideoFilmstrip, filmstripFrameCount } from './captureVideoFilmstrip';

/** While a window is dragged larger, its width changes many times. */
const PAUSE_MS = 200;

/** Stills of a film for a track of this width, as they come; `count` says how many there will be. */
export function useFilmstrip(url: string, duration: number, width: number) {
  const [strip, setStrip] = useState({ stills: [] as string[], count: 1 });
  const count = filmstripFrameCount(duration, width);
  const isWanted = url !== '' && duration > 0 && width > 0;
  useEffect(() => {
    if (!isWanted) return;
    const gone = new AbortController();
    const pause = setTimeout(async () => {
      const stills: string[] = [];
      try {
        for await (const still of captureVideoFilmstrip(url, duration, count, gone.signal)) {
          stills.push(still);
          if (!gone.signal.aborted) setStrip({ stills: [...stills], count });
        }
      } catch {
        // The pieces can be told apart without pictures.
      }
    }, PAUSE_MS);
    return () => {
      clearTimeout(pause);
      gone.abort();
    };
  }, [isWanted, url, duration, count]);
  return strip;
}
