import type { AssetType, ProjectAsset } from '../../../common/assets';
import { isFinalExport } from '../../../common/compositions';
import { ownValue } from '../../../common/json';
import { toSlashes } from '../../../common/paths';
import { sortNewestFirst } from '../times';

/** The asset types listed as documents. */
export const DOCUMENT_ASSET_TYPES = ['srt', 'ppt', 'pdf'] as const satisfies AssetType[];
export const VIDEO_FILE_EXTENSIONS = ['.mp4', '.webm', '.mov', '.m4v'];

/** "1.5 KB", up to any number of GB. */
export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const power = [3, 2].find((power) => bytes >= 1024 ** power) ?? 1;
  return `${(bytes / 1024 ** power).toFixed(1)} ${['KB', 'MB', 'GB'][power - 1]}`;
}

const TYPE_BADGES: Readonly<Record<string, string>> = { image: 'IMG', audio: 'AUD', video: 'VID' };

export function assetTypeBadge(type: string): string {
  return ownValue(TYPE_BADGES, type) ?? type.toUpperCase();
}

export function isVideoFileName(name: string): boolean {
  return !name.startsWith('.') && VIDEO_FILE_EXTENSIONS.some((end) => name.toLowerCase().endsWith(end));
}

interface ExportEntry {
  name: string;
  path: string;
  size: number;
  createdAt: string;
  updatedAt: string;
}

/** Final films first, then the newest. */
export function sortExports<Entry extends Pick<ExportEntry, 'name' | 'updatedAt'>>(
  entries: readonly Entry[],
): Entry[] {
  const rank = ({ name }: Entry) => (isFinalExport(name) ? 0 : 1);
  return sortNewestFirst(entries).sort((a, b) => rank(a) - rank(b));
}

export function exportEntryToAsset(entry: Omit<ExportEntry, 'updatedAt'>): ProjectAsset {
  const { name, path, size, createdAt } = entry;
  return { name, path, type: 'video', size, createdAt };
}

/** Whether it shows a character or a place of a series, for pictures to be made after. */
export function isAnchorAsset({ path }: Pick<ProjectAsset, 'path'>): boolean {
  return toSlashes(path).includes('/assets/anchors/');
}

/** The asset behind an anchor's address; nothing for an address of another project, or one that cannot be read. */
export function anchorUrlToAsset(
  projectId: string,
  url: string,
  fallbackName: string,
): ProjectAsset | undefined {
  const [, host, path] = /^asset:\/\/([^/]+)\/(.+)$/.exec(url) ?? [];
  try {
    if (!path || decodeURIComponent(host ?? '') !== projectId) return undefined;
    const segments = path.split('/').map(decodeURIComponent);
    return {
      name: segments.at(-1) || fallbackName,
      path: `/projects/${projectId}/assets/${segments.join('/')}`,
      type: 'image',
      size: 0,
      createdAt: new Date(0).toISOString(),
    };
  } catch {
    return undefined;
  }
}
