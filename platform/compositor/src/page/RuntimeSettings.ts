import type { FilmOutline } from './playerMessages';

/** What the program tells the script that it puts into the page. */
export interface RuntimeSettings {
  /** 'film': pictures of videos come from outside. 'live': the elements play. */
  media: 'film' | 'live';
  ticket: string;
  /** The date at the film's first frame, the same in every browser of a run. */
  epoch: number;
  start: number;
  usesGsap: boolean;
  /** Whether anything in the page speaks of CSS animations or transitions: they are looked for at every frame. */
  usesStyleAnimations: boolean;
  /** Declared font families that the page does not name, so they need not be loaded. */
  unnamedFamilies: string[];
  /** The origin of the page that plays this one in a frame. */
  player?: string;
  outline?: Omit<FilmOutline, 'clips'>;
  fps?: number;
  videos?: VideoPictures[];
}

/** The pictures that the program decodes for one video element, counted in frames of the film. */
export interface VideoPictures {
  media: number;
  first: number;
  /** The last one that differs from those before it. */
  last: number;
}
