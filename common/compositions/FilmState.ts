import type { HeldUpNodes, LeftMedium, RetouchedMedia, ShotKey } from '../canvas';

/**
 * How near the film is: nothing cut; a canvas that has changed since the cut was made from it; a cut that no film shows
 * as it stands; or a film of it.
 */
export type FilmStep = 'none' | 'behind' | 'cut' | 'film';

/** What "Start generating" and "Render film" would still change at a place. It is read from the files. */
export interface FilmState {
  step: FilmStep;
  /** When the page of the cut was last written, in milliseconds. */
  cutAt?: number;
  /** The names of pictures, films and sounds that the page asks for and nobody has: it can't be rendered. */
  lostFiles?: readonly string[];
  /** Its canvas has a storyboard with shots. */
  hasShots: boolean;
  /** All that its shots show is there, or drawn by the film's page: a silent film of charts lacks nothing. */
  needsNoMedia?: boolean;
  /** The media of the canvas, by nodes, the user's own films among them. Those that are neither made nor named here are there. */
  media: {
    total: number;
    generating: number;
    /** Nodes without a medium, as far as the next press makes them. */
    missing: number;
    /** The same of those whose medium is older than what it was made from, or was set back. */
    outdated: number;
    /** What the film lacks, and no press for it makes. */
    left: readonly LeftMedium[];
    /** The names of films that the next press makes from words alone, since their pictures were taken away. */
    ofWords?: readonly string[];
  };
  /** The nodes whose own buttons are the way on: "Generate all" leaves them out, too. */
  heldUp: HeldUpNodes;
  /** What only the files tell of what is out of date. */
  retouched?: RetouchedMedia;
  /** The shots that the user has added, and nothing is laid out for yet. */
  bareShots: ShotKey[];
}
