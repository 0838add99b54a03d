/*
 * Turns the output path of a pipeline step into a chat attachment, reading its kind from the
 * file's extension through one table.
 */
import { fileBaseName } from '../documents/documentNames';

export type AttachmentKind = 'image' | 'video' | 'text' | 'audio' | 'document';

/** A project file that goes along with a chat message. */
export interface ChatAttachment {
  id: string;
  name: string;
  path: string;
  kind: AttachmentKind;
  size?: number;
  createdAt?: string;
  source: 'asset-library' | 'pipeline-output';
  sourceLabel?: string;
}

/**
 * Extensions stand here in lower case and without the dot, the form in which attachmentKindOf
 * looks them up. The kind "document" has no row because it is the fallback.
 */
const EXTENSIONS: [AttachmentKind, string[]][] = [
  ['image', ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg']],
  ['video', ['mp4', 'mov', 'avi', 'webm', 'mkv']],
  ['text', ['txt', 'md', 'json', 'srt', 'vtt']],
  ['audio', ['mp3', 'wav', 'flac', 'm4a', 'aac', 'ogg']],
];

export function attachmentKindOf(path: string): AttachmentKind {
  // Only the part after the last dot counts, so "cut.v2.MP4" is looked up as "mp4" and gives
  // "video".
  const extension = fileBaseName(path).split('.').at(-1)?.toLowerCase() ?? '';
  return EXTENSIONS.find(([, extensions]) => extensions.includes(extension))?.[0] ?? 'document';
}

/** The file that a pipeline step has left; nothing for a step without one. */
export function pipelineOutputAttachment(step: {
  id: string;
  name: string;
  output?: string;
  completedAt?: string;
}): ChatAttachment | undefined {
  const { id, name, output, completedAt } = step;
  // An empty path counts as no output, just like a missing one.
  if (!output) return undefined;
  // Step and path together form the id: the same output gives the same id again, a new path gives
  // another.
  return {
    id: `pipeline:${id}:${output}`,
    name: fileBaseName(output),
    path: output,
    kind: attachmentKindOf(output),
    createdAt: completedAt,
    source: 'pipeline-output',
    sourceLabel: name,
  };
}
