/** What the player page and the film in its frame say to each other. They live on two origins. */
export type ToFilm = { film: 'seek'; time: number } | { film: 'play' } | { film: 'pause' };

/** A wish with its number. */
export type Asked = ToFilm & { ask: number };

export type FromFilm =
  | { film: 'ready'; outline: FilmOutline }
  /** `ask` is the number of the latest wish that the film has heard. */
  | { film: 'time'; time: number; plays: boolean; ask: number }
  | { film: 'error'; message: string };

export interface FilmOutline {
  width: number;
  height: number;
  start: number;
  duration: number;
  clips: { id: string; tag: string; track: number; start: number; duration: number }[];
}
