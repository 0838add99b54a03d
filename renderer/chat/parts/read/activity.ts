import type { MessagePart } from '../../../../common/chat';
import { textOf } from '../../../../common/json';
import { t } from '../../../language';
import { isFileTool, isWorkspaceTool, toolTitle } from './toolKinds';
import { recordOf, unwrapText } from './toolRecords';

// What merely happened while a reply was made, in a few words each. Every result is told of once.

export interface ActivityRow {
  text: string;
  detail?: string;
}

export interface Activity {
  line: string;
  rows: ActivityRow[];
}

export interface FileRow {
  kind: FileKind;
  path: string;
  size?: number;
}

const FILE_KINDS = {
  read: 'filesRead',
  write: 'filesWritten',
  edit: 'filesEdited',
  list: 'foldersListed',
  other: 'others',
} as const;
export type FileKind = keyof typeof FILE_KINDS;

/** What was asked of tools that bring data. */
export function summarizeResearch(calls: readonly MessagePart[], results: readonly MessagePart[]): Activity {
  const counts = results.map((part) => {
    const { results: found } = recordOf(part);
    return Array.isArray(found) ? found.length : 0;
  });
  const queries = new Set(calls.flatMap((call) => textOf(recordOf(call).query) ?? []));
  const total = counts.reduce((sum, count) => sum + count, 0);
  const line = t(total > 0 ? 'chat.activity.research' : 'chat.activity.calls', {
    calls: results.length,
    results: total,
  });
  return {
    line: queries.size > 0 ? `${line} · ${t('chat.activity.keywords', { count: queries.size })}` : line,
    rows: results.map(({ toolName = '' }, at) => ({
      text: toolName,
      detail: counts[at] ? t('chat.activity.results', { count: counts[at] }) : undefined,
    })),
  };
}

/** The file that a result tells of; nothing when it names none. */
export function readFileRow(part: MessagePart): FileRow | undefined {
  if (!isFileTool(part.toolName)) return undefined;
  const record = recordOf(part);
  const named = [record.filePath, record.path, record.relativePath, record.dirPath].find(textOf);
  const path = textOf(named) ?? /\b(?:to|from|in)\s+(\/\S+)/.exec(unwrapText(part.content))?.[1];
  if (!path) return undefined;
  const size = [record.size, record.bytes, record.bytesWritten].find((count) => typeof count === 'number');
  return { kind: fileKindOf(part.toolName), path, size: size as number | undefined };
}

function fileKindOf(toolName = ''): FileKind {
  const name = toolName.toLowerCase();
  if (name.includes('read')) return 'read';
  if (/write|artifact/.test(name)) return 'write';
  if (name.includes('edit')) return 'edit';
  return /list_?dir/.test(name) ? 'list' : 'other';
}

export function summarizeFiles(rows: readonly FileRow[]): string {
  return countKinds(
    FILE_KINDS,
    rows.map(({ kind }) => kind),
  );
}

const WORKSPACE_KINDS = { read: 'reads', search: 'searches', list: 'lists', other: 'others' } as const;

/** What was done in the project's folder, and is in no list of files. */
export function summarizeWorkspace(results: readonly MessagePart[]): Activity {
  return {
    line: countKinds(WORKSPACE_KINDS, results.map(workspaceKindOf)),
    rows: results.map((part) => ({ text: describeWorkspaceResult(part) })),
  };
}

function workspaceKindOf({ toolName = '' }: MessagePart): keyof typeof WORKSPACE_KINDS {
  const name = toolName.toLowerCase();
  if (name.includes('grep')) return 'search';
  if (name.includes('read')) return 'read';
  return name.includes('list') ? 'list' : 'other';
}

/** In the tool's own words, where it has any. */
function describeWorkspaceResult(part: MessagePart): string {
  const { message, filePath, relativePath, path } = recordOf(part);
  const said = [message, filePath, relativePath, path].find(textOf);
  if (typeof said === 'string') return said;
  const text = unwrapText(part.content);
  const firstLine = text.split('\n', 1)[0]!.trim();
  switch (workspaceKindOf(part)) {
    case 'search':
      return firstLine || t('chat.activity.searched');
    case 'read': {
      const file = /^([^(]+?)\s*(?:\([^(]*\))?$/.exec(firstLine)?.[1];
      return file ? t('chat.activity.read', { path: file }) : t('chat.activity.readFile');
    }
    case 'list': {
      const count = text.split('\n').filter((line) => line.trim()).length;
      return count > 0 ? t('chat.activity.listedLines', { count }) : t('chat.activity.listed');
    }
    default:
      return toolTitle(part.toolName ?? '');
  }
}

function countKinds<Kind extends string>(texts: Record<Kind, string>, kinds: readonly Kind[]): string {
  return (Object.keys(texts) as Kind[])
    .map((kind) => [texts[kind], kinds.filter((one) => one === kind).length] as const)
    .filter(([, count]) => count > 0)
    .map(([text, count]) => t(`chat.activity.${text}`, { count }))
    .join(' · ');
}

/** Results that an activity line of its own tells of. */
export function isWorkspaceActivity(part: MessagePart): boolean {
  return isWorkspaceTool(part.toolName) || part.toolName === 'skill_read';
}
