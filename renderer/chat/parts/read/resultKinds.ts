import { projectFilePageUrl, toPageUrl, toProjectRelativePath } from '../../../../common/assets';
import type { MessagePart } from '../../../../common/chat';
import { textOf } from '../../../../common/json';
import { recordOf, unwrapText } from './toolRecords';

export type ResultKind = 'audio' | 'image' | 'video' | 'file' | 'text';

const MEDIA: [kind: ResultKind, extensions: string][] = [
  ['video', 'mp4|mov|webm'],
  ['audio', 'mp3|wav|ogg|m4a|aac'],
  ['image', 'png|jpe?g|webp|gif|avif'],
];
const ADDRESS = /^(https?:|blob:|data:|file:\/\/|(asset|projectfile):\/\/)/i;
const PATH = /^(\/|[a-z]:[\\/]|\.\.?\/)/i;

/** What a tool has answered with: one or several addresses of one medium, a file, or words. */
export function detectResultKind(content: string): { kind: ResultKind; text: string } {
  const text = unwrapText(content);
  return { kind: kindOf(text.trim()), text };
}

function kindOf(text: string): ResultKind {
  if (text.includes(',')) {
    const all = splitAddresses(text);
    const common = all.length > 0 && MEDIA.find(([kind]) => all.every((one) => mediumOf(one) === kind));
    if (common) return common[0];
  }
  const medium = mediumOf(text);
  if (medium) return medium;
  if (/\s/.test(text) && !PATH.test(text)) return 'text';
  if (ADDRESS.test(text)) {
    const named = (['video', 'audio', 'image'] as const).find((kind) => text.toLowerCase().includes(kind));
    if (named) return named;
  }
  return (PATH.test(text) || /^file:\/\//i.test(text)) && !text.includes('\n') ? 'file' : 'text';
}

/** An address inside an address, as of a picture in "data:", holds commas of its own. */
export function splitAddresses(text: string): string[] {
  if (/^data:/i.test(text.trim())) return [text.trim()];
  return text
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean);
}

function mediumOf(text: string): ResultKind | undefined {
  if (/\n/.test(text) || !(ADDRESS.test(text) || PATH.test(text))) return undefined;
  return MEDIA.find(([, extensions]) => new RegExp(`\\.(${extensions})(?=[?#]|$)`, 'i').test(text))?.[0];
}

/** The file that a tool says it has written, with its size where it tells. */
export function writtenFileOf(part: MessagePart): { path: string; size?: number } | undefined {
  const { success, filePath, relativePath, outputPath, bytes, bytesWritten, size } = recordOf(part);
  const path = textOf(filePath) ?? textOf(relativePath) ?? textOf(outputPath);
  if (!path || success === false) return undefined;
  const known = [bytes, bytesWritten, size].find((count) => typeof count === 'number');
  return { path, size: known as number | undefined };
}

/** Where the page finds what a tool names; nothing for a file outside the project. */
export function toResultUrl(projectId: string, address: string): string | undefined {
  if (/^(https?:|blob:|data:)/i.test(address)) return address;
  if (/^(asset|projectfile):\/\//i.test(address)) return toPageUrl(address);
  const path = toProjectRelativePath(projectId, address.replace(/^file:\/\//i, '')).replace(/^\.\//, '');
  const isOutside = !projectId || PATH.test(path) || path.split(/[\\/]/).includes('..');
  return isOutside ? undefined : projectFilePageUrl(projectId, path);
}
