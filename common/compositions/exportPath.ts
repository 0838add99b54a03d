/** Where a render writes its film, relative to the workspace. */
export const DEFAULT_EXPORT_PATH = 'exports/final.mp4';
