const PROJECT_SLUG = /^[A-Za-z0-9][A-Za-z0-9._-]*$/;

/** Whether a text can stand as the host of an `asset://` or `projectfile://` address. */
export function isProjectSlug(text: string): boolean {
  return PROJECT_SLUG.test(text);
}

/** The stored address of a media file: "asset://<project>/images/a.png", below "episodes/<id>" for an episode's. */
export function buildProjectAssetUrl(file: {
  projectId: string;
  /** One folder name: "images", "audio", "videos". */
  mediaDir: string;
  fileName: string;
  episodeId?: string;
}): string {
  const fileName = file.fileName.trim();
  if (!fileName) throw new Error('fileName is required');
  const episodeId = file.episodeId?.trim();
  return buildAssetUrl(file.projectId, [
    ...(episodeId ? ['episodes', episodeId] : []),
    file.mediaDir,
    fileName,
  ]);
}

export function buildAssetUrl(projectId: string, segments: string[]): string {
  return `asset://${[projectId, ...segments].map(encodeURIComponent).join('/')}`;
}

/** Where the decoded segments of an `asset://` address lie in the project folder. */
export function assetSegmentsToRelativePath(segments: string[]): string {
  if (
    segments.length === 0 ||
    segments.some((segment) => ['', '.', '..'].includes(segment) || /[/\\\0]/.test(segment))
  ) {
    throw new Error('Invalid asset path');
  }
  const [first, episodeId, ...rest] = segments;
  if (first !== 'episodes') return ['assets', ...segments].join('/');
  if (segments.length < 4) throw new Error('Invalid episode asset path');
  return ['episodes', episodeId, 'assets', ...rest].join('/');
}

/**
 * Stored addresses name a scheme of ours; the page loads the same file from its own origin, where
 * seeking works and canvases stay readable: "asset://p1/images/a.png" is "/~asset/p1/images/a.png".
 * Any other address is given back as it is.
 */
export function toPageUrl(url: string): string {
  return url.replace(/^(asset|projectfile|sfxlib|jianying-cache|bundledfont|effectpreview):\/\//, '/~$1/');
}
