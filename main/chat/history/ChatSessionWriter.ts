import { randomUUID } from 'node:crypto';
import type { ChatMessage, MessagePart, StoredToolCall } from '../../../common/chat';
import { truncateToolResultForStorage } from '../../../common/json';
import type { Database } from '../../../platform/database';

/** The message of a workflow step or of a delegated agent. */
export interface WorkflowMessage {
  projectId: string;
  stageId: string;
  messageId: string;
  runId: string;
  stepId: string;
  agentId: string;
  episodeId?: string;
  content: string;
  parts: MessagePart[];
}

/** Writes chats message by message; a stage's session is made with its first message. */
export class ChatSessionWriter {
  /**
   * The position after the last message that this writer gave to a session. Windows ask for what came after a
   * position, so that of a deleted last message must not be given again.
   */
  private readonly nextOrders = new Map<string, number>();

  constructor(private readonly database: Database) {}

  ensureSession(projectId: string, stageId: string): string {
    const find = {
      sql: 'SELECT id FROM chat_sessions WHERE project_id = ? AND stage_id = ?',
      args: [projectId, stageId],
    };
    const known = this.database.execute<{ id: string }>(find).rows[0];
    if (known) return known.id;
    const id = randomUUID();
    const now = new Date().toISOString();
    this.database.execute({
      sql: `INSERT INTO chat_sessions (id, project_id, stage_id, thread_id, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)`,
      args: [id, projectId, stageId, randomUUID(), now, now],
    });
    return id;
  }

  /**
   * A message that exists is changed in place; its position, question, tool calls and reasoning stay as they were. One that
   * could not be read whole is left alone.
   */
  upsertMessage(projectId: string, stageId: string, message: ChatMessage): void {
    if (message.isDamaged) return;
    this.database.transaction(() => {
      const sessionId = this.ensureSession(projectId, stageId);
      const { rowsAffected } = this.database.execute({
        sql: `UPDATE chat_messages SET role = ?, content = ?, parts_json = CAST(? AS TEXT), timestamp = ?, stage = ?, episode_id = ?,
                active_skills_json = ?, is_interrupted = ?, workflow_run_id = ?, workflow_step_id = ?, workflow_agent_id = ?
              WHERE id = ?`,
        args: [
          message.role,
          message.content ?? '',
          partsToJson(message.parts),
          message.timestamp,
          message.stage,
          message.episodeId,
          toJson(message.activeSkills),
          message.isInterrupted ?? false,
          message.workflowRunId,
          message.workflowStepId,
          message.workflowAgentId,
          message.id,
        ],
      });
      if (rowsAffected === 0) this.insertMessage(sessionId, message, this.takeNextOrder(sessionId));
      this.touchSession(sessionId, message.timestamp);
    });
  }

  upsertWorkflowMessage(entry: WorkflowMessage): void {
    const now = new Date().toISOString();
    const parts = entry.parts.length > 0 ? entry.parts : undefined;
    this.database.transaction(() => {
      const sessionId = this.ensureSession(entry.projectId, entry.stageId);
      const { rowsAffected } = this.database.execute({
        sql: `UPDATE chat_messages SET content = ?, parts_json = CAST(? AS TEXT), timestamp = ?,
                workflow_run_id = ?, workflow_step_id = ?, workflow_agent_id = ?
              WHERE id = ?`,
        args: [
          entry.content,
          partsToJson(parts),
          now,
          entry.runId,
          entry.stepId,
          entry.agentId,
          entry.messageId,
        ],
      });
      if (rowsAffected === 0) {
        const message: ChatMessage = {
          id: entry.messageId,
          role: 'assistant',
          content: entry.content,
          parts,
          timestamp: now,
          episodeId: entry.episodeId,
          workflowRunId: entry.runId,
          workflowStepId: entry.stepId,
          workflowAgentId: entry.agentId,
        };
        this.insertMessage(sessionId, message, this.takeNextOrder(sessionId));
      }
      this.touchSession(sessionId, now);
    });
  }

  updateMessageParts(messageId: string, parts: MessagePart[]): void {
    this.database.execute({
      sql: 'UPDATE chat_messages SET parts_json = CAST(? AS TEXT) WHERE id = ?',
      args: [partsToJson(parts), messageId],
    });
  }

  /** Deletes the stage's chat with its messages; its next message starts a new session. */
  deleteSession(projectId: string, stageId: string): void {
    this.database.execute({
      sql: 'DELETE FROM chat_sessions WHERE project_id = ? AND stage_id = ?',
      args: [projectId, stageId],
    });
  }

  private takeNextOrder(sessionId: string): number {
    const highest = this.database.execute<{ next: number }>({
      sql: 'SELECT COALESCE(MAX(sort_order), -1) + 1 AS next FROM chat_messages WHERE session_id = ?',
      args: [sessionId],
    }).rows[0]!.next;
    const order = Math.max(highest, this.nextOrders.get(sessionId) ?? 0);
    this.nextOrders.set(sessionId, order + 1);
    return order;
  }

  private insertMessage(sessionId: string, message: ChatMessage, order: number): void {
    this.database.execute({
      sql: `INSERT INTO chat_messages (id, session_id, role, content, parts_json, timestamp, tool_calls_json, stage, episode_id,
              active_skills_json, is_interrupted, reasoning_content, workflow_run_id, workflow_step_id, workflow_agent_id, question_id, sort_order)
            VALUES (?, ?, ?, ?, CAST(? AS TEXT), ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      args: [
        message.id,
        sessionId,
        message.role,
        message.content ?? '',
        partsToJson(message.parts),
        message.timestamp,
        toJson(message.toolCalls?.map(compactCall)),
        message.stage,
        message.episodeId,
        toJson(message.activeSkills),
        message.isInterrupted ?? false,
        message.reasoningContent,
        message.workflowRunId,
        message.workflowStepId,
        message.workflowAgentId,
        message.questionId,
        order,
      ],
    });
  }

  private touchSession(sessionId: string, time: string): void {
    this.database.execute({
      sql: 'UPDATE chat_sessions SET updated_at = ? WHERE id = ?',
      args: [time, sessionId],
    });
  }
}

function toJson(value: unknown): string | undefined {
  return value === undefined ? undefined : JSON.stringify(value);
}

/** A part never changes once it is made, and a reply is saved many times while it grows: each part is written out once. */
const writtenParts = new WeakMap<MessagePart, Uint8Array>();
const [OPENING, COMMA, CLOSING] = ['[', ',', ']'].map((sign) => Buffer.from(sign)) as [
  Buffer,
  Buffer,
  Buffer,
];

/** As bytes, which cost a long reply far less than one long text: the statement makes a text of them. */
function partsToJson(parts: readonly MessagePart[] | undefined): Uint8Array | undefined {
  if (!parts) return undefined;
  const pieces = parts.flatMap((part, at) => (at > 0 ? [COMMA, partToJson(part)] : partToJson(part)));
  return Buffer.concat([OPENING, ...pieces, CLOSING]);
}

function partToJson(part: MessagePart): Uint8Array {
  const known = writtenParts.get(part);
  if (known) return known;
  const isTool = part.type === 'tool-call' || part.type === 'tool-result';
  const stored = isTool ? { ...part, content: truncateToolResultForStorage(part.content) } : part;
  const json = Buffer.from(JSON.stringify(stored));
  writtenParts.set(part, json);
  return json;
}

function compactCall(call: StoredToolCall): StoredToolCall {
  return call.output === undefined ? call : { ...call, output: truncateToolResultForStorage(call.output) };
}
