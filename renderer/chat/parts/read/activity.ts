/*
 * Condenses the tool results of a reply into short translated texts: a line of counts and, for
 * research and the workspace, a row for each result. File results take two steps: readFileRow
 * makes a row of a single result or gives undefined, and summarizeFiles counts the rows that were
 * kept. The functions hold no state, but their texts depend on the language at the time of the
 * call.
 */
import { type MessagePart, pathNamedIn } from '../../../../common/chat';
import { textOf } from '../../../../common/json';
import { t } from '../../../language';
import { isFileTool, toolTitle } from './toolKinds';
import { hasFailed, recordOf, unwrapText } from './toolRecords';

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

/**
 * The order of the keys is the order in which the summary names the kinds.
 */
const FILE_KINDS = {
  read: 'filesRead',
  write: 'filesWritten',
  edit: 'filesEdited',
  list: 'foldersListed',
  other: 'others',
} as const;
export type FileKind = keyof typeof FILE_KINDS;

/** A tool's result, and what was asked for it. */
export interface Answer {
  call?: MessagePart;
  result: MessagePart;
}

/** What tools that bring data were asked, and how much they have found. */
export function summarizeResearch(answers: readonly Answer[]): Activity {
  const rows = answers.map(({ call, result }) => {
    const { results } = recordOf(result);
    return {
      toolName: result.toolName ?? '',
      query: call && textOf(recordOf(call).query),
      found: Array.isArray(results) ? results.length : 0,
      isFailed: hasFailed(result),
    };
  });
  // Two answers that both asked for "sea" and found 3 and 0 give 2 calls, 3 results and 1 keyword,
  // since the set counts equal queries once. An answer without a call adds no keyword.
  const total = rows.reduce((sum, { found }) => sum + found, 0);
  const keywords = new Set(rows.flatMap(({ query }) => query ?? [])).size;
  const calls = t('chat.activity.calls', { count: answers.length });
  const results = t('chat.activity.results', { count: total });
  const line = total > 0 ? t('chat.activity.research', { calls, results }) : calls;
  return {
    line: keywords > 0 ? `${line} · ${t('chat.activity.keywords', { count: keywords })}` : line,
    rows: rows.map(({ toolName, query, found, isFailed }) => {
      const told = found > 0 ? t('chat.activity.results', { count: found }) : undefined;
      // A failure is told in place of the count, even where something was found.
      return {
        text: [toolName && toolTitle(toolName), query].filter(Boolean).join(' · '),
        detail: isFailed ? t('chat.delegation.statusError') : told,
      };
    }),
  };
}

/** The file that a result or its call tells of; nothing when none is named, or it was refused to write it. */
export function readFileRow(part: MessagePart, call?: MessagePart): FileRow | undefined {
  if (!isFileTool(part.toolName)) return undefined;
  const record = recordOf(part);
  // The result's own path wins over that of the call, and plain text is the last resort: "Wrote 20
  // bytes to /a/b.md" gives "/a/b.md". The pattern allows no brace or bracket before the path,
  // which keeps it from searching JSON.
  const path =
    pathNamedIn(record) ??
    (call && pathNamedIn(recordOf(call))) ??
    /^[^{[]*\b(?:to|from|in)\s+(\/\S+)/.exec(unwrapText(part.content))?.[1];
  const kind = fileKindOf(part.toolName);
  // Only writing and editing can be refused here; a failed read that names its file still gets a
  // row.
  const isRefused = (kind === 'write' || kind === 'edit') && (hasFailed(part) || part.end === 'declined');
  if (!path || isRefused) return undefined;
  // The first field that holds a number is taken, so a size of 0 counts as known.
  const size = [record.size, record.bytes, record.bytesWritten].find((count) => typeof count === 'number');
  return { kind, path, size: size as number | undefined };
}

function fileKindOf(toolName = ''): FileKind {
  const name = toolName.toLowerCase();
  // The order decides for names that fit more than one kind: "read_artifact" is a read, although
  // "artifact" alone means a write.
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
  // Asked before the others, so a name with both "grep" and "read" is a search.
  if (name.includes('grep')) return 'search';
  if (name.includes('read')) return 'read';
  return name.includes('list') ? 'list' : 'other';
}

/** In the tool's own words, where it has any. */
function describeWorkspaceResult(part: MessagePart): string {
  const { message, filePath, relativePath, path } = recordOf(part);
  // The message comes before the paths, and the first usable text ends the search. The text of the
  // result is read only when none of the four is there.
  const said = [message, filePath, relativePath, path].find(textOf);
  if (typeof said === 'string') return said;
  const text = unwrapText(part.content);
  const firstLine = text.split('\n', 1)[0]!.trim();
  switch (workspaceKindOf(part)) {
    case 'search':
      return firstLine || t('chat.activity.searched');
    case 'read': {
      // Cuts a remark in brackets from the end: "notes.md (20 lines)" gives "notes.md". A line of
      // another shape, such as one that goes on after the bracket, names no file and gets the
      // general text.
      const file = /^([^(]+?)\s*(?:\([^(]*\))?$/.exec(firstLine)?.[1];
      return file ? t('chat.activity.read', { path: file }) : t('chat.activity.readFile');
    }
    case 'list': {
      // Blank lines are not entries, so a final line break does not raise the count.
      const count = text.split('\n').filter((line) => line.trim()).length;
      return count > 0 ? t('chat.activity.listedLines', { count }) : t('chat.activity.listed');
    }
    default:
      return toolTitle(part.toolName ?? '');
  }
}

/**
 * Goes through the keys of texts and not through the kinds, so the order is fixed: write, read,
 * read tells of 2 reads and then of 1 write. Kinds that do not occur are left out, and an empty
 * list gives an empty string.
 */
function countKinds<Kind extends string>(texts: Record<Kind, string>, kinds: readonly Kind[]): string {
  return (Object.keys(texts) as Kind[])
    .map((kind) => [texts[kind], kinds.filter((one) => one === kind).length] as const)
    .filter(([, count]) => count > 0)
    .map(([text, count]) => t(`chat.activity.${text}`, { count }))
    .join(' · ');
}
