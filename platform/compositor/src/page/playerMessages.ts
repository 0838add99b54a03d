/** What the player page and the film in its frame say to each other. They live on two origins. */
export type ToFilm = { film: 'seek'; time: number } | { film: 'play' } | { film: 'pause' };

export type FromFilm =
  | { film: 'ready'; outline: FilmOutline }
  | { film: 'time'; time: number; plays: boolean }
  | { film: 'error'; message: string };

export interface FilmOutline {
  width: number;
  height: number;
  start: number;
  duration: number;
  clips: { id: string; track: number; start: number; duration: number }[];
}
