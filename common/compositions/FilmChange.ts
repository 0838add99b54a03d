/** What a new page of a film changes for its viewers. */
export interface FilmChange {
  /** In seconds; missing while the page does not tell. */
  before?: number;
  after?: number;
  captions: CaptionChange[];
}

export interface CaptionChange {
  /** In seconds from the start of the film. */
  at: number;
  /** Missing for what is new. */
  before?: string;
  /** Missing for what is gone. */
  after?: string;
}
