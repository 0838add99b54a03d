import { toSlashes } from '../paths';
import { ASSET_TYPE_DIRS, type AssetType, LEGACY_VIDEO_DIR } from './assetFiles';
import { assetSegmentsToRelativePath, isProjectSlug } from './assetUrls';

/**
 * Where the file of an `asset://` address lies; `appDir` holds the "projects" folder. "" for an address that names
 * no file of a project. Older addresses name the kind in place of the folder.
 */
export function assetUrlToLocalPath(url: string, appDir: string): string {
  const [, host, path] = /^asset:\/\/([^/?#]+)\/([^?#]+)/.exec(url) ?? [];
  if (!host || !path) return '';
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
  const [kind = '', ...rest] = segments;
  if (kind === 'episodes' && segments.length < 4) return assetSegmentsToRelativePath([`${kind}`, ...rest]);
  return assetSegmentsToRelativePath(segments);
}
