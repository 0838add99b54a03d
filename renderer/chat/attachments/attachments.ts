import type { StageDocumentEntry } from '../../../bridge';
import { type AssetType, assetTitle, type ProjectAsset } from '../../../common/assets';
import { baseNameOf, toSlashes } from '../../../common/paths';
import { stageDocumentFileName } from '../../../common/pipeline';
import { episodeIdFromPath } from '../../../common/storyboard';
import { type AttachmentKind, type ChatAttachment, fileBaseName } from '../../stores';

/** Assets of other types are not offered: no agent could read them. */
const KINDS: Partial<Record<AssetType, AttachmentKind>> = {
  image: 'image',
  video: 'video',
  audio: 'audio',
  srt: 'text',
  ppt: 'document',
  pdf: 'document',
};

/** Nothing for an asset that cannot be attached. */
export function assetToAttachment(asset: ProjectAsset): ChatAttachment | undefined {
  const { path, type, size, createdAt } = asset;
  const kind = KINDS[type];
  return (
    kind && {
      id: `asset:${path}`,
      name: assetTitle(asset),
      path,
      kind,
      size,
      createdAt,
      source: 'asset-library',
      sourceLabel: 'File library',
    }
  );
}

export function stageDocumentToAttachment({
  stageId,
  stageName,
  path,
  updatedAt,
}: Pick<StageDocumentEntry, 'stageId' | 'stageName' | 'path' | 'updatedAt'>): ChatAttachment {
  const fileName = fileBaseName(path);
  const episodeId = episodeIdFromPath(toSlashes(path));
  return {
    id: `stage:${episodeId ? `${episodeId}/` : ''}${stageId}`,
    name: fileName.endsWith('.md') ? fileName : stageDocumentFileName(stageId),
    path,
    kind: 'text',
    createdAt: updatedAt,
    source: 'pipeline-output',
    sourceLabel: stageName,
  };
}

const BADGES: Record<string, string> = { image: 'IMG', video: 'VID', text: 'TXT', audio: 'AUD' };

/** Stands where a file has no picture. */
export function attachmentKindBadge(kind: string): string {
  return BADGES[kind] ?? 'DOC';
}

export function formatAttachmentSize(size: number | undefined): string {
  if (size === undefined) return '—';
  if (size < 1024) return `${size} B`;
  return size < 1024 ** 2 ? `${(size / 1024).toFixed(1)} KB` : `${(size / 1024 ** 2).toFixed(1)} MB`;
}

/**
 * The files of a paste that comes with this plain text. Office programs add a picture to copied text, where the text is
 * meant; file managers add the names or paths of copied files, perhaps without their endings.
 */
export function clipboardFiles(items: Iterable<DataTransferItem>, text: string): File[] {
  const files = [...items].flatMap((item) => (item.kind === 'file' && item.getAsFile()) || []);
  const names = files.map(({ name }) => name.normalize());
  const isName = (line: string) => {
    const own = baseNameOf(line);
    return names.some((name) => name === own || name.startsWith(`${own}.`));
  };
  const lines = text.normalize().split(/[\r\n]+/);
  return lines.filter(Boolean).every(isName) ? files : [];
}

const PASTED_EXTENSIONS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
};

let lastMoment = 0;

/** A file takes the place of another of its name, and several pictures may come at once. */
function nextMoment(): Date {
  lastMoment = Math.max(Date.now(), lastMoment + 1);
  return new Date(lastMoment);
}

export function pastedImageFileName(mimeType: string, now = nextMoment()): string {
  return `paste-${now.toISOString().replaceAll(/[:.]/g, '-')}.${PASTED_EXTENSIONS[mimeType] ?? 'png'}`;
}
