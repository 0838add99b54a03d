import type { RuntimeSettings } from './RuntimeSettings';

/** The script that every film page gets before its own: it sets the film time, in render and preview alike. */
export interface FilmRuntime {
  /** Opens the gate before the page's scripts once the fonts that the page names are loaded. */
  loadFonts(): Promise<void>;
  /** Resolves when the page can be filmed. */
  ready(): Promise<FilmReadiness>;
  /** Brings the page to a time of the film; resolves when nothing in it is still to come. */
  seek(time: number): Promise<void>;
  /** How loud each of the film's media is at the next frames, by their number: for pages that are asked nothing else. */
  volumes(frames: number): Record<string, number[]>;
  /** Resolves when the browser has drawn what stands now. Only where the browser draws by itself. */
  drawn(): Promise<void>;
}

export interface FilmReadiness {
  usesGsap: boolean;
  /** Keys of the registered timelines. */
  timelines: string[];
  /** Why the film would not be what its page says. */
  problem?: string;
}

declare global {
  interface Window {
    __film: FilmRuntime;
    __filmSettings?: RuntimeSettings;
  }
}
