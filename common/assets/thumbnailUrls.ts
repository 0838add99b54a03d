import { toPageUrl } from './assetUrls';

/** The widths thumbnails are made in, so that windows of many sizes share a few files. */
const THUMBNAIL_WIDTHS = [160, 240, 320, 480, 640, 960, 1280] as const;

/** The width to make for one that is asked for; nothing when the picture itself should be shown. */
export function roundThumbnailWidth(asked: number): number | undefined {
  return asked > 0 ? THUMBNAIL_WIDTHS.find((width) => width >= asked) : undefined;
}

/** Stands for the picture of a whole project, which the main process finds when it is asked. */
export const COVER_PATH = '.thumbnails/cover';

/** The picture of a project; `version` tells an older one from what it shows today. */
export function projectCoverUrl(projectId: string, version: string): string {
  return `projectfile://${encodeURIComponent(projectId)}/${COVER_PATH}?v=${encodeURIComponent(version)}`;
}

/**
 * Where a page finds a small copy of a project's picture, or a still of its film; `width` counts real pixels.
 * Addresses of other places are given back as a page can load them.
 */
export function toThumbnailUrl(url: string, width: number): string {
  const pageUrl = toPageUrl(url);
  const rounded = roundThumbnailWidth(width);
  if (!rounded || !/^\/~(asset|projectfile)\//.test(pageUrl)) return pageUrl;
  return `${pageUrl}${pageUrl.includes('?') ? '&' : '?'}width=${rounded}`;
}
