import {
  collectMilestoneFingerprints,
  completePendingToolCalls,
  dropKnownMilestones,
  findRefusedDelegations,
  hasCallFailed,
  type MessagePart,
  normalizeMessageParts,
} from '../../../common/chat';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { translateMain } from '../../requests';
import { backfillPhaseMilestones, readDiskMilestoneParts } from '../history/backfillPhaseMilestones';
import type { ReplyContent, SupervisorChat, SupervisorStreamResult } from './types';

/** So many messages back a milestone is not shown again. */
const LOOK_BACK = 500;

interface ReplyPlace {
  projectId: string;
  stageId: string;
  assistantMessageId: string;
  stage?: string;
  activeSkills?: string[];
  /** The one that the run worked on. */
  episodeId?: string;
}

/** The message under which a reply is stored, whole or on its way. */
export function toReplyMessage(
  { assistantMessageId: id, stage, episodeId, activeSkills }: ReplyPlace,
  { text, parts }: ReplyContent,
) {
  return {
    id,
    role: 'assistant' as const,
    content: text.trim(),
    parts: parts.length > 0 ? parts : undefined,
    timestamp: new Date().toISOString(),
    stage,
    episodeId,
    activeSkills,
    workflowAgentId: 'orchestrator',
  };
}

/** Stores the finished reply with the run's verdict. One that says nothing is left as it is. */
export async function storeFinalReply(
  { sessions }: Pick<SupervisorChat, 'sessions'>,
  place: ReplyPlace,
  reply: ReplyContent,
  result: SupervisorStreamResult,
): Promise<void> {
  const { projectId, stageId, assistantMessageId } = place;
  const isWaiting = result.status === 'suspended';
  const ended = [...reply.parts, ...verdictParts(result)];
  const isDone = result.status === 'completed';
  // What the run was at when it ended stays open: the reader is told how far it came.
  const parts = normalizeMessageParts(isDone ? completePendingToolCalls(ended) : ended) ?? [];
  const text = reply.text.trim();
  const others = async () => {
    const last = { newest: LOOK_BACK };
    const { [stageId]: messages = [] } = await sessions.getProjectHistories(projectId, [stageId], last);
    return messages.filter(({ id }) => id !== assistantMessageId);
  };
  const isEmpty = !text && parts.length === 0;
  const shown =
    isEmpty && result.status !== 'completed' ? [] : await withMilestones(place, { parts, text }, others);
  if (!text && shown.length === 0) {
    console.warn('[supervisor] skipped empty content');
    return;
  }
  sessions.storeReply(projectId, stageId, {
    ...toReplyMessage(place, isDone ? withWords({ parts: shown, text }) : { parts: shown, text }),
    isInterrupted: result.status === 'aborted',
    // By this a later process finds the reply that goes on with the run.
    workflowRunId: isWaiting ? result.runId : undefined,
  });
}

function verdictParts({
  status,
  error,
  message,
  errorCode,
  warningCode,
}: SupervisorStreamResult): MessagePart[] {
  if (warningCode) return [{ type: 'warning', content: warningCode }];
  if (status !== 'failed') return [];
  return [{ type: 'error', content: errorCode ?? error ?? message, status: 'failed' }];
}

/**
 * Completes the lines of progress by what lies on the disk, without those that earlier replies show. The reply's own
 * stay, also when a step has failed with the very words of an earlier one.
 */
async function withMilestones(
  { projectId, episodeId }: ReplyPlace,
  { parts, text }: ReplyContent,
  readOthers: () => Promise<Parameters<typeof dropKnownMilestones>[0]>,
): Promise<MessagePart[]> {
  const onDisk = () => readDiskMilestoneParts(projectId, episodeId);
  if (!text && parts.length === 0) {
    const found = await onDisk();
    return found.length > 0 ? dropKnownMilestones(await readOthers(), found) : [];
  }
  const readKnown = async () => collectMilestoneFingerprints(await readOthers());
  return backfillPhaseMilestones(projectId, parts, { readKnown, onDisk });
}

/** A finished reply says at least whether something was done. */
function withWords({ parts, text }: ReplyContent): ReplyContent {
  if (text || !parts.some(({ type }) => WORK.includes(type))) return { parts, text };
  const words = translateMain(hasDone(parts) ? 'chatRuns.toolsOnly' : 'chatRuns.nothingDone');
  return { parts: [{ type: 'text', content: words }, ...parts], text: words };
}

function hasDone(parts: readonly MessagePart[]): boolean {
  const refused = findRefusedDelegations(parts);
  return parts.some((part) => {
    const { type, content, status, end = 'complete', toolCallId } = part;
    if (type === 'phase-milestone') return status === 'complete';
    if (type !== 'tool-result' || end !== 'complete' || refused.has(toolCallId)) return false;
    const answer = tryParseJson(content);
    return !isPlainObject(answer) || !hasCallFailed({ end }, answer);
  });
}

const WORK = ['tool-call', 'tool-result', 'phase-milestone', 'user-decision'];
