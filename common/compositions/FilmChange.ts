import type { MediumName } from '../canvas';

/** What a new page of a film changes for its viewers. */
export interface FilmChange {
  /** In seconds; missing while the page does not tell. */
  before?: number;
  after?: number;
  captions: CaptionChange[];
  /** Media that it did not hold before, each by its kind; missing when there are none. */
  added?: MediumName[];
  removed?: MediumName[];
  /** The files among them that the user knows by name, since no node has made them; missing when there are none. */
  addedFiles?: string[];
  removedFiles?: string[];
}

export interface CaptionChange {
  /** In seconds from the start of the film. */
  at: number;
  /** Missing for what is new. */
  before?: string;
  /** Missing for what is gone. */
  after?: string;
}
