import {
  type ChatMessage,
  collectMilestoneFingerprints,
  isQueueMarker,
  type MessagePart,
  normalizeMessageParts,
  type StoredToolCall,
} from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { isPlainObject } from '../../../common/json';
import type { Database, SqlRow } from '../../../platform/database';
import { backfillPhaseMilestones, readDiskMilestoneParts } from './backfillPhaseMilestones';

/** The reads of the chat history, by name: what each takes. */
export interface ChatReadOps {
  /**
   * `newest`: the last places of each chat only, or the last ones before another place. `ofUser`: only messages of the
   * user, and replies in which he has answered something.
   */
  loadProjectHistories: {
    projectId: string;
    stageIds?: string[];
    newest?: number;
    before?: number;
    ofUser?: boolean;
  };
  loadSession: { projectId: string; stageId?: string };
  loadSessionSince: { projectId: string; stageId?: string; afterSortOrder?: number };
}

export interface ChatReadResult {
  /** By stage, in their order. */
  histories: Record<string, ChatMessage[]>;
  /** Messages that gained milestones by being read; the caller writes their parts back. */
  dirty: { messageId: string; parts: MessagePart[] }[];
}

/** Agents whose replies count as the orchestrator's. */
const ORCHESTRATOR_WORKFLOW_AGENT_IDS = ['orchestrator', 'supervisor'];

/** Chats without a message have one row without a message. */
export const MESSAGE_SELECT = `
SELECT s.stage_id, m.id AS msg_id, m.role AS msg_role, m.content AS msg_content, m.parts_json,
  m.timestamp AS msg_timestamp, m.tool_calls_json, m.stage AS msg_stage, m.episode_id, m.active_skills_json, m.is_interrupted,
  m.reasoning_content, m.workflow_run_id, m.workflow_step_id, m.workflow_agent_id, m.sort_order
FROM chat_sessions s LEFT JOIN chat_messages m ON m.session_id = s.id`;

/** So many messages make a page. */
const PAGE_LENGTH = 500;

/**
 * Runs in the main process and in the reader thread alike. Only reads. With `onPage` a long history is handed
 * over page by page, and the answer is the last one.
 */
export async function runChatSessionReadOp<Op extends keyof ChatReadOps>(
  database: Database,
  op: Op,
  args: ChatReadOps[Op],
  onPage?: (page: ChatReadResult) => void,
): Promise<ChatReadResult> {
  if (op === 'loadProjectHistories') {
    const read = args as ChatReadOps['loadProjectHistories'];
    const { projectId, stageIds = [], newest, before = Number.MAX_SAFE_INTEGER, ofUser } = read;
    if (stageIds.length === 0) return { histories: {}, dirty: [] };
    const stages = stageIds.map(() => '?').join(', ');
    const last = newest
      ? `AND m.sort_order < ? AND m.sort_order >
           (SELECT MAX(sort_order) FROM chat_messages WHERE session_id = s.id AND sort_order < ?) - ?`
      : '';
    const own = ofUser ? `AND (m.role = 'user' OR INSTR(m.parts_json, '"user-decision"') > 0)` : '';
    const sql = `${MESSAGE_SELECT} WHERE s.project_id = ? AND s.stage_id IN (${stages}) ${last} ${own}
      ORDER BY s.stage_id, m.sort_order`;
    const values = [projectId, ...stageIds, ...(newest ? [before, before, newest] : [])];
    return assemble(database, projectId, database.execute({ sql, args: values }).rows, {}, onPage);
  }
  if (op === 'loadSession' || op === 'loadSessionSince') {
    const { projectId, stageId = 'topic', afterSortOrder = -1 } = args as ChatReadOps['loadSessionSince'];
    const since = op === 'loadSessionSince' ? 'AND m.sort_order > ?' : '';
    const sql = `${MESSAGE_SELECT} WHERE s.project_id = ? AND s.stage_id = ? ${since} ORDER BY m.sort_order`;
    const values = [projectId, stageId, ...(since ? [afterSortOrder] : [])];
    return assemble(
      database,
      projectId,
      database.execute({ sql, args: values }).rows,
      { [stageId]: [] },
      onPage,
    );
  }
  throw new Error(`Unknown chat session read op: ${op}`);
}

async function assemble(
  database: Database,
  projectId: string,
  rows: SqlRow[],
  histories: Record<string, ChatMessage[]>,
  onPage?: (page: ChatReadResult) => void,
): Promise<ChatReadResult> {
  let page: ChatReadResult = { histories, dirty: [] };
  // The files are the same for every message of the read.
  let milestones: Promise<MessagePart[]> | undefined;
  const onDisk = () => (milestones ??= readDiskMilestoneParts(projectId));
  const withMilestones: Record<string, ChatMessage[]> = {};

  for (const [index, row] of rows.entries()) {
    if (row.msg_id === null) continue;
    if (onPage && index > 0 && index % PAGE_LENGTH === 0) {
      onPage(page);
      page = { histories: {}, dirty: [] };
    }
    const message = rowToChatMessage(row);
    const stage = String(row.stage_id);
    page.histories[stage] ??= [];
    page.histories[stage].push(message);

    if (message.parts?.some(isQueueMarker)) message.orchestratorQueueStatus = 'queued';
    // A run that is at work, or waits, tells its progress itself.
    const isOver = isOrchestratorReply(message) && !message.workflowRunId;
    if (!message.parts || message.isDamaged || !isOver) continue;
    const readKnown = () => {
      withMilestones[stage] ??= readMessagesWithMilestones(database, projectId, stage);
      return collectMilestoneFingerprints(withMilestones[stage].filter(({ id }) => id !== message.id));
    };
    const parts = await backfillPhaseMilestones(projectId, message.parts, { onDisk, readKnown });
    if (parts === message.parts) continue;
    message.parts = parts;
    page.dirty.push({ messageId: message.id, parts });
  }
  return page;
}

/** All of a chat, whichever part of it is asked for. */
function readMessagesWithMilestones(database: Database, projectId: string, stageId: string): ChatMessage[] {
  const { rows } = database.execute({
    sql: `${MESSAGE_SELECT}
          WHERE s.project_id = ? AND s.stage_id = ? AND m.parts_json LIKE '%"phase-milestone"%'`,
    args: [projectId, stageId],
  });
  return rows.map(rowToChatMessage);
}

function isOrchestratorReply({ role, workflowAgentId }: ChatMessage): boolean {
  return (
    role === 'assistant' && (!workflowAgentId || ORCHESTRATOR_WORKFLOW_AGENT_IDS.includes(workflowAgentId))
  );
}

const OPTIONAL_TEXTS = [
  ['stage', 'msg_stage'],
  ['episodeId', 'episode_id'],
  ['reasoningContent', 'reasoning_content'],
  ['workflowRunId', 'workflow_run_id'],
  ['workflowStepId', 'workflow_step_id'],
  ['workflowAgentId', 'workflow_agent_id'],
] as const;

/** Fields without a value are left out: thousands of messages cross from thread to thread. */
export function rowToChatMessage(row: SqlRow): ChatMessage {
  const message: ChatMessage = {
    id: String(row.msg_id),
    role: row.msg_role as ChatMessage['role'],
    content: String(row.msg_content ?? ''),
    timestamp: String(row.msg_timestamp),
    isInterrupted: row.is_interrupted === 1,
    sortOrder: Number(row.sort_order),
  };
  for (const [field, column] of OPTIONAL_TEXTS) if (row[column]) message[field] = String(row[column]);
  const damage: MessagePart[] = [];
  const read = <Item>(column: string, isItem: (item: unknown) => boolean): Item[] | undefined => {
    if (!row[column]) return undefined;
    try {
      const list: unknown = JSON.parse(String(row[column]));
      if (list === null) return undefined;
      if (Array.isArray(list) && list.every(isItem)) return list;
      throw new Error('not the expected list');
    } catch (error) {
      const content = `Chat message ${row.msg_id} has a damaged ${column}: ${messageOf(error)}`;
      damage.push({ type: 'error', content });
      return undefined;
    }
  };
  const parts = read<MessagePart>('parts_json', isPlainObject);
  const toolCalls = read<StoredToolCall>('tool_calls_json', isPlainObject);
  const activeSkills = read<string>('active_skills_json', (id) => typeof id === 'string');
  if (parts) message.parts = normalizeMessageParts(parts);
  if (toolCalls) message.toolCalls = toolCalls;
  if (activeSkills) message.activeSkills = activeSkills;
  // The rest of the chat stays readable. Whoever writes must leave this row alone, or its content is lost for good.
  if (damage.length > 0) {
    message.isDamaged = true;
    message.parts = [...(message.parts ?? []), ...damage];
  }
  return message;
}
