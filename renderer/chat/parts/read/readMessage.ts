import {
  type ContextMemoryNotice,
  findRefusedDelegations,
  isFinishedCanvas,
  isInteractiveConfirmTool,
  type MessagePart,
  normalizeMessageParts,
  type PhaseMilestone,
  parsePhaseMilestone,
  parseRenderReady,
  type ZeravuraruRenderReady,
} from '../../../../common/chat';
import { isPlainObject, textOf, tryParseJson } from '../../../../common/json';
import { normalizeAgentId } from '../../../../common/pipeline';
import { analyzeToolCallInterruption, isWorkflowSubAgentId } from '../../../stores';
import type { MessagePartsProps } from '../types';
import { type Answer, type FileRow, readFileRow } from './activity';
import { splitCreativeChoices } from './canvasChoices';
import { delegatedAgentId } from './delegations';
import { writtenFileOf } from './resultKinds';
import { findStructuredData, type StructuredData } from './structuredData';
import { isDelegation, isShownTool, isSkillTool, isWorkspaceTool, toolTitle } from './toolKinds';
import { failureText, hasFailed, recordOf } from './toolRecords';

export type CallState = 'running' | 'complete' | 'error' | 'stopped';

/** A tool's call with its result, once there is one. */
export interface ToolCall {
  call: MessagePart;
  result?: MessagePart;
  state: CallState;
}

export interface Delegation extends ToolCall {
  /** What the agent has told of its file meanwhile, the newest last. */
  milestones: PhaseMilestone[];
  /** Why it has failed. */
  reason?: string;
}

/** A piece of the message in its order. The key stays while the message grows. */
export type MessageRow = { key: string } & (
  | { kind: 'text'; text: string }
  | { kind: 'data'; data: StructuredData; text?: string }
  | { kind: 'steps'; steps: (PhaseMilestone | undefined)[] }
  | { kind: 'canvas'; milestone: PhaseMilestone }
  | { kind: 'pictures'; urls: string[] }
  | { kind: 'result'; part: MessagePart; call?: MessagePart; count: number }
  | { kind: 'decision'; text: string }
  | { kind: 'memory'; notice: ContextMemoryNotice }
  | { kind: 'film'; notice: ZeravuraruRenderReady }
);

/** How the message has ended, where it has not ended well. */
export type MessageEnd =
  | { kind: 'error' | 'warning'; text: string }
  | { kind: 'interrupted'; completed: number; total: number; pending: string[] };

export interface MessageView {
  skills: ToolCall[];
  /** What tools that bring data were asked, and have answered. */
  research: Answer[];
  files: FileRow[];
  workspace: MessagePart[];
  delegations: Delegation[];
  /** While the message is written: every other call. */
  calls: ToolCall[];
  rows: MessageRow[];
  ends: MessageEnd[];
}

/** Whether what was at work when the message ended is at work no more. */
export function hasBrokenOff(ends: readonly MessageEnd[]): boolean {
  return ends.some(({ kind }) => kind !== 'warning');
}

type Options = Omit<MessagePartsProps, 'parts' | 'timestamp' | 'onRetry'>;

/** What a message shows, and in which order. */
export function readMessage(parts: readonly MessagePart[], options: Options = {}): MessageView {
  const { isStreaming = false, toolDetailMode = 'summary', showSkillLoadCards = true } = options;
  const all = mergeTexts(parts);
  const hasText = all.some(({ type, content }) => type === 'text' && content.trim());
  const isSummary = !isStreaming && toolDetailMode === 'summary';
  const pairs = pairCalls(all);
  const callsOf = new Map([...pairs].map(([call, result]) => [result, call]));
  const results = all.filter(({ type, toolName }) => type === 'tool-result' && !isSkillTool(toolName));
  const ends = isStreaming ? endsOf(all) : [...endsOf(all), ...findings(all, results, options)];
  const isCutOff = hasBrokenOff(ends);

  const toCall = (call: MessagePart): ToolCall => {
    const result = pairs.get(call);
    return { call, result, state: stateOf(call, result, isCutOff) };
  };
  const calls = all.filter(({ type }) => type === 'tool-call');
  // Those that ask the user are seen as questions.
  const others = calls.filter(
    ({ toolName }) =>
      !isSkillTool(toolName) && !isDelegation(toolName) && !isInteractiveConfirmTool(toolName),
  );

  const sorted = isStreaming ? NOTHING_TOLD : sortResults(results, { hasText, isSummary, callsOf });
  const refused = findRefusedDelegations(all);
  const delegations = options.showDelegationBlocks
    ? readDelegations(all, toCall, isCutOff).filter(
        ({ delegation }) => !refused.has(delegation.call.toolCallId),
      )
    : [];
  const inside = new Set(delegations.flatMap(({ parts: own }) => own));
  const rows = readRows(
    all.filter((part) => !inside.has(part)),
    { all, isStreaming, shown: sorted.shown, callsOf },
  );
  const steps = rows.flatMap((row) => (row.kind === 'steps' ? row.steps : []));
  const isTold = (reason?: string) => steps.some((step) => step && step.errorMessage === reason);

  return {
    skills: showSkillLoadCards ? calls.filter(({ toolName }) => isSkillTool(toolName)).map(toCall) : [],
    research: sorted.research.map((result) => ({ call: callsOf.get(result), result })),
    files: sorted.files,
    workspace: sorted.workspace,
    delegations: delegations.map(({ delegation }) =>
      isTold(delegation.reason) ? { ...delegation, reason: undefined } : delegation,
    ),
    calls: isSummary ? [] : others.map(toCall),
    rows,
    ends,
  };
}

interface SortedResults {
  /** Those with a card of their own. */
  shown: Set<MessagePart>;
  /** Those that only count. */
  research: MessagePart[];
  files: FileRow[];
  workspace: MessagePart[];
}

const NOTHING_TOLD: SortedResults = { shown: new Set(), research: [], files: [], workspace: [] };

/** Each result has one place. Without words the results are the reply, and stand there as what they are. */
function sortResults(
  results: readonly MessagePart[],
  { hasText, isSummary, callsOf }: { hasText: boolean; isSummary: boolean } & Pick<RowSources, 'callsOf'>,
): SortedResults {
  const sorted: SortedResults = { shown: new Set(), research: [], files: [], workspace: [] };
  for (const part of results) {
    const { toolName } = part;
    if (isShownTool(toolName)) sorted.shown.add(part);
    // What agents and the user have answered stands elsewhere.
    if (!isSummary || isShownTool(toolName) || isDelegation(toolName) || isInteractiveConfirmTool(toolName)) {
      continue;
    }
    const file = readFileRow(part, callsOf.get(part));
    if (!hasText && isWriting(part) && writtenFileOf(part)) sorted.shown.add(part);
    else if (file) sorted.files.push(file);
    else if (isWorkspaceTool(toolName) || isPartOfText(part)) sorted.workspace.push(part);
    else if (!hasText && !part.pictures && !isOrder(part)) sorted.shown.add(part);
    else sorted.research.push(part);
  }
  return sorted;
}

/** Its file is written with the last one, and is not named before. */
function isPartOfText(part: MessagePart): boolean {
  return /artifact/i.test(part.toolName ?? '') && !hasFailed(part);
}

/** What was ordered comes later, and elsewhere. */
function isOrder(part: MessagePart): boolean {
  return !hasFailed(part) && textOf(recordOf(part).taskId) !== undefined;
}

function isWriting({ toolName = '' }: MessagePart): boolean {
  return !/read|list|stat/i.test(toolName);
}

/** Pieces of a text that nothing stands between are one text. */
function mergeTexts(parts: readonly MessagePart[]): MessagePart[] {
  const merged: MessagePart[] = [];
  for (const part of parts) {
    const last = merged.at(-1);
    if (part.type === 'text' && last?.type === 'text') {
      merged[merged.length - 1] = { ...last, content: last.content + part.content };
    } else {
      merged.push(part);
    }
  }
  return merged;
}

/** By their ids; calls without one have the first result of their tool that no other has. */
function pairCalls(parts: readonly MessagePart[]): Map<MessagePart, MessagePart> {
  const pairs = new Map<MessagePart, MessagePart>();
  const results = parts.filter(({ type }) => type === 'tool-result');
  const calls = parts.filter(({ type }) => type === 'tool-call');
  const take = (call: MessagePart, fits: (result: MessagePart) => boolean) => {
    const at = results.findIndex(fits);
    if (at >= 0) pairs.set(call, results.splice(at, 1)[0]!);
  };
  for (const call of calls) {
    if (call.toolCallId) take(call, ({ toolCallId }) => toolCallId === call.toolCallId);
  }
  for (const call of calls) {
    if (pairs.has(call)) continue;
    take(call, ({ toolName, toolCallId }) => toolName === call.toolName && !(toolCallId && call.toolCallId));
  }
  return pairs;
}

function stateOf(call: MessagePart, result: MessagePart | undefined, isStopped: boolean): CallState {
  if (result?.end === 'declined' || result?.end === 'skipped') return 'stopped';
  if (result) return hasFailed(result) ? 'error' : 'complete';
  if (call.status !== 'running') return 'complete';
  return isStopped ? 'stopped' : 'running';
}

/** A call, the milestones after it, and its result, which comes after the user's word on what was made. */
function readDelegations(
  all: readonly MessagePart[],
  toCall: (call: MessagePart) => ToolCall,
  isCutOff: boolean,
) {
  // In older replies an agent that was sent back has one milestone all the same, behind its first call.
  const reasons = new Map<string, string | undefined>(
    all.flatMap(({ type, content }) => {
      const told = type === 'phase-milestone' ? parsePhaseMilestone(content) : undefined;
      return told?.status === 'error' ? [[normalizeAgentId(told.agentId), told.errorMessage] as const] : [];
    }),
  );
  return all.flatMap((call, at) => {
    if (call.type !== 'tool-call' || !isDelegation(call.toolName)) return [];
    const own = toCall(call);
    const parts = [call, ...(own.result ? [own.result] : [])];
    const milestones: PhaseMilestone[] = [];
    for (let next = at + 1; all[next]?.type === 'phase-milestone'; next++) {
      const milestone = parsePhaseMilestone(all[next]!.content);
      if (!milestone) break;
      parts.push(all[next]!);
      milestones.push(milestone);
    }
    const failed = milestones.findLast(({ status }) => status === 'error');
    const isMade = own.result !== undefined || milestones.some(({ status }) => status === 'complete');
    let { state } = own;
    if (state === 'complete' && failed) state = 'error';
    // One that was sent back once, and had nothing to change after all.
    else if (state === 'error' && milestones.at(-1)?.isUnchanged) state = 'complete';
    // The end of a run closes all its calls, also the one it has broken off.
    else if (state === 'complete' && isCutOff && !isMade) state = 'stopped';
    const delegation: Delegation = { ...own, state, milestones };
    if (state === 'error') {
      const told = failed?.errorMessage ?? reasons.get(delegatedAgentId(delegation));
      delegation.reason = told ?? (own.result && failureText(own.result));
    }
    return [{ parts, delegation }];
  });
}

interface RowSources {
  all: readonly MessagePart[];
  isStreaming: boolean;
  shown: ReadonlySet<MessagePart>;
  /** The call that each result answers. */
  callsOf: ReadonlyMap<MessagePart, MessagePart>;
}

function readRows(
  parts: readonly MessagePart[],
  { all, isStreaming, shown, callsOf }: RowSources,
): MessageRow[] {
  const rows: MessageRow[] = [];
  const canvas = isStreaming ? undefined : findFinishedCanvas(all);
  let isCanvasShown = false;
  const copies = countCopies(shown);
  const places = new Map(all.map((part, at) => [part, at]));

  for (const part of parts) {
    const key = String(places.get(part));
    switch (part.type) {
      case 'text': {
        if (!part.content.trim()) break;
        const choices = canvas && !isCanvasShown ? splitCreativeChoices(part.content) : undefined;
        if (!choices || !canvas) {
          rows.push(readText(key, part.content, isStreaming));
          break;
        }
        isCanvasShown = true;
        rows.push(
          readText(key, choices.before, isStreaming),
          { key: 'canvas', kind: 'canvas', milestone: canvas },
          readText(`${key}-choices`, choices.after, isStreaming),
        );
        break;
      }
      case 'tool-result': {
        if (part.pictures) showPictures(rows, key, part.pictures);
        const count = copies.get(part);
        if (!count) break;
        rows.push({ key, kind: 'result', part, call: callsOf.get(part), count });
        break;
      }
      case 'phase-milestone': {
        const step = parsePhaseMilestone(part.content);
        if (step && canvas && isFinishedCanvas(step)) break;
        const last = rows.at(-1);
        if (last?.kind === 'steps') last.steps.push(step);
        else rows.push({ key, kind: 'steps', steps: [step] });
        break;
      }
      case 'user-decision':
        if (part.content.trim()) rows.push({ key, kind: 'decision', text: part.content });
        break;
      case 'context-memory-notice': {
        const notice = parseContextMemoryNotice(part.content);
        if (notice) rows.push({ key, kind: 'memory', notice });
        break;
      }
      case 'zeravuraru-render-ready': {
        const notice = parseRenderReady(part.content);
        if (notice) rows.push({ key, kind: 'film', notice });
        break;
      }
      // These stand elsewhere: among the tools, as a question, at the end of the message.
      case 'tool-call':
      case 'tool-approval':
      case 'data-progress':
      case 'warning':
      case 'error':
        break;
      default:
        part.type satisfies never;
    }
  }
  if (canvas && !isCanvasShown) rows.push({ key: 'canvas', kind: 'canvas', milestone: canvas });
  return rows;
}

/** What an agent looks at one after the other stands side by side. */
function showPictures(rows: MessageRow[], key: string, urls: readonly string[]): void {
  const last = rows.at(-1);
  if (last?.kind !== 'pictures')
    rows.push({ key: `${key}-pictures`, kind: 'pictures', urls: [...new Set(urls)] });
  else last.urls = [...new Set([...last.urls, ...urls])];
}

function readText(key: string, text: string, isStreaming: boolean): MessageRow {
  const data = isStreaming ? undefined : findStructuredData(text);
  return data ? { key, kind: 'data', data, text } : { key, kind: 'text', text };
}

function findFinishedCanvas(parts: readonly MessagePart[]): PhaseMilestone | undefined {
  return parts
    .flatMap(({ type, content }) => (type === 'phase-milestone' ? (parsePhaseMilestone(content) ?? []) : []))
    .findLast(isFinishedCanvas);
}

/** Of results that say the same the first is shown, with their number. */
function countCopies(results: ReadonlySet<MessagePart>): Map<MessagePart, number> {
  const firsts = new Map<string, MessagePart>();
  const counts = new Map<MessagePart, number>();
  for (const part of results) {
    const text = part.content.trim().slice(0, 300);
    const first = firsts.get(text) ?? part;
    firsts.set(text, first);
    counts.set(first, (counts.get(first) ?? 0) + 1);
  }
  return counts;
}

function endsOf(parts: readonly MessagePart[]): MessageEnd[] {
  const ofKind = (kind: 'error' | 'warning') =>
    parts.filter(({ type }) => type === kind).map(({ content }) => ({ kind, text: content }));
  return [...ofKind('error'), ...ofKind('warning')];
}

/** What a message that has ended does not say itself. */
function findings(
  all: readonly MessagePart[],
  results: readonly MessagePart[],
  { persistedInterrupted, streamSuperseded, workflowAgentId }: Options,
): MessageEnd[] {
  if (all.some(({ type }) => type === 'error')) return [];
  const found: MessageEnd[] = [];
  // A question that was left open is no work that was broken off.
  const working = all.filter(({ toolName }) => !isSkillTool(toolName) && !isInteractiveConfirmTool(toolName));
  const { interrupted, ...counts } = analyzeToolCallInterruption(normalizeMessageParts(working) ?? []);
  const isOwn = !streamSuperseded && !isWorkflowSubAgentId(workflowAgentId);
  if (persistedInterrupted || (isOwn && interrupted)) found.push({ kind: 'interrupted', ...counts });

  // An agent that goes on with words has seen the failures, and tells what it made of them.
  const lastText = all.findLastIndex(({ type, content }) => type === 'text' && content.trim());
  const hasLastWord = results.length > 0 && lastText > all.lastIndexOf(results.at(-1)!);
  const hasCalled = working.some(({ type }) => type === 'tool-call');
  if (hasCalled && results.length > 0 && !hasLastWord && results.every(hasFailed)) {
    found.push({ kind: 'error', text: failureText(results[0]!) });
  }
  return found;
}

export function parseContextMemoryNotice(content: string): ContextMemoryNotice | undefined {
  const value = tryParseJson(content);
  if (!isPlainObject(value) || !textOf(value.activatedAt)) return undefined;
  const isKnown = value.operationType === 'observation' || value.operationType === 'reflection';
  const counts = [value.messagesActivated, value.tokensActivated, value.observationTokens];
  return isKnown && counts.every(Number.isFinite) ? (value as unknown as ContextMemoryNotice) : undefined;
}

/** The tool that is at work now. An agent at work has its own row. */
export function toolAtWork(parts: readonly MessagePart[]): string | undefined {
  const call = parts.find(
    ({ type, status, toolName }) => type === 'tool-call' && status === 'running' && !isDelegation(toolName),
  );
  return call && toolTitle(call.toolName || 'running');
}
