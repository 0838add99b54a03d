/** Where a render writes its film, relative to the workspace. */
export const DEFAULT_EXPORT_PATH = 'exports/final.mp4';

/** What a finished film is called in the exports of its workspace. */
export const FINAL_EXPORT_NAMES = ['final.mp4', 'final.webm', 'final.mov'];

/** What the finished film is called once a render in a format that plays in fewer places has taken its place. */
export const isKeptFilm = (name: string): boolean => /^film( \d+)?\.mp4$/i.test(name);

export function isFinalExport(name: string): boolean {
  return FINAL_EXPORT_NAMES.includes(name.toLowerCase());
}
