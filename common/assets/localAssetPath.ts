import { ownValue } from '../json';
import { toSlashes } from '../paths';
import { ASSET_TYPE_DIRS, LEGACY_VIDEO_DIR } from './assetFiles';
import { assetSegmentsToRelativePath, isProjectSlug } from './assetUrls';

/**
 * Where the file of an `asset://` address lies; `appDir` holds the "projects" folder. "" for an address that names
 * no file of a project.
 */
export function assetUrlToLocalPath(url: string, appDir: string): string {
  const [, host = '', path = ''] = /^asset:\/\/([^/?#]+)\/([^?#]+)/.exec(url) ?? [];
  try {
    const projectId = decodeURIComponent(host);
    const segments = path.split('/').filter(Boolean).map(decodeURIComponent);
    if (!isProjectSlug(projectId)) return '';
    return [toSlashes(appDir), 'projects', projectId, relativePathOf(segments)].join('/');
  } catch {
    return '';
  }
}

function relativePathOf(segments: string[]): string {
  try {
    return assetSegmentsToRelativePath(segments);
  } catch {
    // Addresses of older versions: "<kind>/<file>", the file's own path in one piece.
    const [kind = '', ...rest] = segments;
    const folder = kind === 'video' ? LEGACY_VIDEO_DIR : (ownValue<string>(ASSET_TYPE_DIRS, kind) ?? kind);
    const parts = [folder, ...toSlashes(rest.join('/')).split('/')];
    if (parts.length < 2 || parts.some((part) => ['', '.', '..'].includes(part) || part.includes('\0'))) {
      throw new Error('Invalid asset path');
    }
    return ['assets', ...parts].join('/');
  }
}
