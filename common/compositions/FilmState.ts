import type { ShotKey } from '../canvas';

/**
 * How near the film is: nothing cut; a canvas that has changed since the cut was made from it; a cut that no film shows
 * as it stands; or a film of it.
 */
export type FilmStep = 'none' | 'behind' | 'cut' | 'film';

/** What "Start generating" and "Render film" would still change at a place. It is read from the files. */
export interface FilmState {
  step: FilmStep;
  /** Its canvas has a storyboard with shots. */
  hasShots: boolean;
  /** The media of the canvas, by nodes. */
  media: {
    total: number;
    generating: number;
    /** Nodes without a medium. */
    missing: number;
    /** Nodes whose medium is older than the words or pictures it was made from. */
    outdated: number;
    /** Of both, those whose last order may be paid for already: only the user may order them again, on the canvas. */
    unanswered: number;
  };
  /** The shots that the user has added, and nothing is laid out for yet. */
  bareShots: ShotKey[];
}
