/** The folder of each kind of asset below a project's or an episode's `assets`. */
export const ASSET_TYPE_DIRS = {
  image: 'images',
  audio: 'audio',
  video: 'videos',
  srt: 'documents',
  ppt: 'documents',
  pdf: 'documents',
} as const;
export type AssetType = keyof typeof ASSET_TYPE_DIRS;

/** Older projects keep their videos here. */
export const LEGACY_VIDEO_DIR = 'video';

export const ASSET_DIR_NAMES = [...new Set([...Object.values(ASSET_TYPE_DIRS), LEGACY_VIDEO_DIR])];

const EXTENSIONS: Record<AssetType, string[]> = {
  image: ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg'],
  audio: ['mp3', 'wav', 'flac', 'm4a', 'aac', 'ogg'],
  video: ['mp4', 'mov', 'avi', 'webm', 'mkv'],
  srt: ['srt', 'vtt'],
  ppt: ['ppt', 'pptx'],
  pdf: ['pdf'],
};

export const ASSET_EXTENSIONS = Object.values(EXTENSIONS).flat();

/** What people are told to bring. */
export const ASSET_KINDS = ASSET_EXTENSIONS.map((extension) => extension.toUpperCase()).join(', ');

/** A media or document file of a project. */
export interface ProjectAsset {
  name: string;
  /** Absolute. */
  path: string;
  type: AssetType;
  size: number;
  createdAt: string;
  /** What the canvas node that shows it is called. */
  nodeName?: string;
}

/** The kind a file's extension gives it; other files are no assets. */
export function assetTypeOfFile(fileName: string): AssetType | undefined {
  const extension = /\.([^./\\]+)$/.exec(fileName)?.[1]?.toLowerCase() ?? '';
  return (Object.keys(EXTENSIONS) as AssetType[]).find((type) => EXTENSIONS[type].includes(extension));
}
