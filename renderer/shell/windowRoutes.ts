/** The routes that are a tool window of their own; every other one is the main window's. */
export const STANDALONE_WINDOW_PATHS = [
  '/zeravuraru-preview',
  '/image-splitter',
  '/prompt-gallery',
  '/lip-sync-video',
  '/motion-replicate',
  '/ai-video-edit',
  '/mini-classroom',
  '/asr-tool',
  '/keyframe-extractor',
  '/social-collect',
  '/xhs-downloader',
] as const;

/** The path that a window was opened with, without its query. */
export function getHashRoutePath(hash: string = location.hash): string {
  return hash.startsWith('#/') ? (hash.slice(1).split('?')[0] as string) : '/';
}

export function isStandaloneWindowPath(path: string): boolean {
  const [place] = path.split('?');
  return STANDALONE_WINDOW_PATHS.some((tool) => place === tool || place?.startsWith(`${tool}/`));
}
