/*
 * Turns the raw JSON text of a tool call's arguments into short text for a reply or for the
 * question whether to allow the call. Both ways choose by length and by the tool's kind: smaller
 * arguments can be parsed and summarized field by field, larger ones have their keys counted by
 * pattern in the raw text. The two sorts of summary share the same sorting of tool names. Only the
 * reply's text is cut to a limit at the end. Nothing is kept between calls.
 */
import { concernsUserAlone } from '../../../common/chat';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { baseNameOf } from '../../../common/paths';
import { TOOL_IDS } from '../../tools';

// Tool calls can carry whole files. The user is shown enough to judge them, and no more than a window can bear.

const PREVIEW_LIMIT = 2_048;
/** Longer arguments are counted, not parsed. */
const LARGE = 48_000;
/** Longer ones are not even looked at. */
const HUGE = 200_000;
const SHOWN_OPERATIONS = 24;
const SHOWN_NODES = 16;

/** The arguments of a call, short enough for a reply. */
export function formatToolArgsPreview(toolName: string, args: string, limit = PREVIEW_LIMIT): string {
  if (!args.trim()) return '(empty)';
  return truncatePreview(previewOf(toolName, args), limit);
}

/**
 * The order of the checks bounds the work: above HUGE the text is neither searched nor parsed,
 * above LARGE a tool of a known kind gets pattern counts. A tool without a kind falls through to
 * the parse, and text that is not JSON comes back as it is.
 */
function previewOf(toolName: string, args: string): string {
  if (args.length > HUGE)
    return `${toolName} — 参数过大（${count(args.length)} 字符），已省略预览以避免界面卡顿`;
  const summary = args.length > LARGE ? summarizeLargeToolArgs(toolName, args) : undefined;
  if (summary) return summary;
  const value = tryParseJson(args);
  if (value === undefined) return args;
  return (
    (isPlainObject(value) && summarizeToolArgsObject(toolName, value)) || JSON.stringify(value, undefined, 2)
  );
}

/** The arguments as the user sees them when asked to allow a call. */
export function buildApprovalArgsPreview(toolName: string, args: string): string {
  if (!args.trim()) return '(empty)';
  // This is false for other tools and undefined for unreadable JSON; neither is a plain object, so
  // both go on to the general path below.
  const inBrowser = concernsUserAlone(toolName) && tryParseJson(args);
  if (isPlainObject(inBrowser)) return JSON.stringify(tellingPartOf(toolName, inBrowser), undefined, 2);
  const summarized = args.length > LARGE || kindOf(toolName)?.startsWith('canvas') || namesCanvas(args);
  return summarized ? summarizeToolArgsText(toolName, args) : args;
}

/** A site or a title that the user is to judge is never left out, however much else a call holds. */
function tellingPartOf(toolName: string, args: Record<string, unknown>): object {
  const { url, targets, mode, article } = args;
  if (!toolName.includes('_navigate') || typeof url !== 'string' || !URL.canParse(url)) {
    const { title, markdown } = isPlainObject(article) ? article : {};
    // Fields that are undefined vanish in `JSON.stringify`, so absent ones leave no trace. Only
    // the markdown is cut, the title stays whole.
    return { targets, mode, article: { title, markdown: textOf(markdown)?.slice(0, LARGE) } };
  }
  const address = new URL(url);
  // A name before the host looks like one: "https://mail.example.com@elsewhere.example".
  address.username = '';
  address.password = '';
  return { url: address.href.slice(0, PREVIEW_LIMIT) };
}

function summarizeToolArgsText(toolName: string, args: string): string {
  if (kindOf(toolName) === 'edit' && namesCanvas(args)) {
    return `edit_file — canvas.json · ~${inKb(args)} KB payload`;
  }
  return summarizeLargeToolArgs(toolName, args) ?? `${toolName} — ${count(args.length)} chars`;
}

type Kind = 'canvas-patch' | 'canvas-write' | 'write' | 'edit';

/**
 * Case and hyphens do not matter, "Write-File" is a "write". The canvas ids must match the whole
 * name, while the file patterns match anywhere in it, with or without the underscore.
 */
function kindOf(toolName: string): Kind | undefined {
  const name = toolName.toLowerCase().replaceAll('-', '_');
  if (name === TOOL_IDS.patchCanvasJson || name === TOOL_IDS.repairJsonFile) return 'canvas-patch';
  if (name === TOOL_IDS.writeCanvasJson) return 'canvas-write';
  if (/write_?file/.test(name)) return 'write';
  return /edit_?file/.test(name) ? 'edit' : undefined;
}

/** Counts what the text holds without parsing it. */
function summarizeLargeToolArgs(toolName: string, args: string): string | undefined {
  const size = `${inKb(args)} KB`;
  switch (kindOf(toolName)) {
    case 'canvas-patch': {
      // The counts carry a "~" because a key of the same name deeper inside a value is counted
      // too.
      const operations = occurrences(args, /"op"\s*:/g);
      const what = operations > 0 ? ` — ~${count(operations)} operation(s)` : '';
      return `patch_canvas_json${what} · ${size}`;
    }
    case 'canvas-write': {
      const mode = /"mode"\s*:\s*"(replace|append)"/.exec(args)?.[1] ?? 'append';
      const nodes = occurrences(args, /"position"\s*:/g);
      // Nodes may hold a "source" key as well, so it counts only where the text has "edges".
      const edges = /"edges"\s*:/.test(args) ? occurrences(args, /"source"\s*:/g) : 0;
      const andEdges = edges > 0 ? ` · ~${count(edges)} edge(s)` : '';
      return `write_canvas_json — ${mode} · ~${count(nodes)} node(s)${andEdges} · ${size}`;
    }
    case 'write':
      return `write_file — ${fileNameIn(args)} · ~${size} payload`;
    case 'edit':
      return `edit_file — ${fileNameIn(args)} · ~${size} payload`;
    default:
      return undefined;
  }
}

function summarizeToolArgsObject(toolName: string, args: Record<string, unknown>): string | undefined {
  const path = args.relativePath ?? args.path;
  const file = typeof path === 'string' && path ? baseNameOf(path.replaceAll('\\', '/')) : '(unknown path)';
  const length = (text: unknown) => count(typeof text === 'string' ? text.length : 0);
  switch (kindOf(toolName)) {
    case 'canvas-patch':
      // Without a list of operations, undefined makes the caller print the whole JSON.
      return Array.isArray(args.operations) ? summarizePatchCanvasOperations(args.operations) : undefined;
    case 'canvas-write':
      return summarizeWriteCanvasJson(args);
    case 'write':
      return `write_file — ${file}\ncontent · ${length(args.content)} chars`;
    case 'edit':
      return `edit_file — ${file}\nold_string · ${length(args.old_string)} chars · new_string · ${length(args.new_string)} chars`;
    default:
      return undefined;
  }
}

function summarizePatchCanvasOperations(operations: unknown[]): string {
  const lines = operations.slice(0, SHOWN_OPERATIONS).map((operation, at) => {
    if (!isPlainObject(operation)) return `${at + 1}. (invalid op)`;
    const op = operation.op ?? operation.type ?? 'op';
    const target = operation.path ?? operation.nodeId ?? operation.target ?? '';
    return `${at + 1}. ${op} ${target}${describeValue(operation.value)}`;
  });
  // With 30 operations, 24 are listed and the last line says "+6 more"; with 24 or fewer this is
  // not positive and the line is left out.
  const rest = operations.length - SHOWN_OPERATIONS;
  return [
    `patch_canvas_json — ${operations.length} operation(s)`,
    ...lines,
    ...(rest > 0 ? [`… +${rest} more operations`] : []),
  ].join('\n');
}

function describeValue(value: unknown): string {
  if (value === undefined) return '';
  if (!isPlainObject(value)) return ` · value ${count(String(value).length)} chars`;
  const keys = Object.keys(value).length;
  return keys > 0 ? ` · value object (${keys} keys)` : ' · value object';
}

function summarizeWriteCanvasJson({ mode = 'append', nodes, edges }: Record<string, unknown>): string {
  const all = Array.isArray(nodes) ? nodes : [];
  const andEdges = Array.isArray(edges) && edges.length > 0 ? ` · ${edges.length} edge(s)` : '';
  const rest = all.length - SHOWN_NODES;
  return [
    `write_canvas_json — ${mode} · ${all.length} node(s)${andEdges}`,
    ...all
      .slice(0, SHOWN_NODES)
      .map((node, at) =>
        isPlainObject(node)
          ? `${at + 1}. ${node.type ?? 'node'} · ${node.id ?? '?'}`
          : `${at + 1}. (invalid node)`,
      ),
    ...(rest > 0 ? [`… +${rest} more nodes`] : []),
  ].join('\n');
}

/** The path that the arguments name, read out of their raw text. */
function pathIn(args: string): string | undefined {
  // "relativePath" wins wherever it stands, as in the parsed summary. The pattern steps over
  // escaped characters, so an escaped quote does not end the path.
  const value =
    /"relativePath"\s*:\s*"((?:[^"\\]|\\.)*)"/.exec(args) ?? /"path"\s*:\s*"((?:[^"\\]|\\.)*)"/.exec(args);
  // Raw JSON doubles each backslash: `a\\canvas.json` is first undone to `a\canvas.json`, then
  // becomes `a/canvas.json`.
  return value?.[1]?.replace(/\\([/\\])/g, '$1').replaceAll('\\', '/');
}

function fileNameIn(args: string): string {
  return baseNameOf(pathIn(args) ?? '') || '(unknown path)';
}

function namesCanvas(args: string): boolean {
  return pathIn(args)?.endsWith('canvas.json') ?? false;
}

function occurrences(text: string, pattern: RegExp): number {
  // The pattern needs the "g" flag; without it `match` returns one match with its groups, and the
  // length is no count.
  return text.match(pattern)?.length ?? 0;
}

function truncatePreview(text: string, limit: number): string {
  // The notice comes on top of the limit: 3,000 characters give the first 2,048 and "3,000 chars
  // total".
  return text.length > limit
    ? `${text.slice(0, limit)}\n\n… (truncated, ${count(text.length)} chars total)`
    : text;
}

function count(amount: number): string {
  return amount.toLocaleString('en-US');
}

function inKb(text: string): string {
  // Counts UTF-16 units, not bytes: 2,048 characters give "2.0" in any script.
  return (text.length / 1024).toFixed(1);
}
