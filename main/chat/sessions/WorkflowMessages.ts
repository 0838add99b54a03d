import { randomUUID } from 'node:crypto';
import type { EventPayload } from '../../../bridge';
import {
  appendStreamChunk,
  type ChatMessage,
  type GatewayTrouble,
  gatewayTroubleAfter,
  type MessagePart,
  type StreamChunk,
} from '../../../common/chat';
import { truncateToolResult } from '../../../common/json';
import { PersistScheduler } from '../history/PersistScheduler';
import { getDelegationDisplayText, splitDelegationOutput } from '../supervisor/delegationOutput';
import type { ChatSessions } from './ChatSessions';

interface OpenMessage {
  projectId: string;
  stageId: string;
  runId: string;
  /** The workflow's step, or the key under which the orchestrator delegated. */
  stepId: string;
  agentId: string;
  messageId: string;
  parts: MessagePart[];
  text: string;
  gatewayTrouble?: GatewayTrouble;
  isStored: boolean;
}

/**
 * What agents do for the orchestrator, or in a workflow, as messages in the chats of their stages: stored while they
 * grow, and shown by every window as they come. Calls for a message that is not open are ignored.
 */
export class WorkflowMessages {
  /** By stream id. */
  private readonly open = new Map<string, OpenMessage>();
  private readonly scheduler = new PersistScheduler((streamId) => this.store(streamId));

  constructor(
    private readonly sessions: ChatSessions,
    private readonly send: (chunk: EventPayload<'chat:workflow-chunk'>) => void,
  ) {}

  /** Nothing is stored before the first chunk. */
  create(projectId: string, stageId: string, runId: string, stepId: string, agentId: string) {
    const streamId = randomUUID();
    const messageId = randomUUID();
    const message = { projectId, stageId, runId, stepId, agentId, messageId, parts: [], text: '' };
    this.open.set(streamId, { ...message, isStored: false });
    return { streamId, messageId };
  }

  push(streamId: string, given: StreamChunk): void {
    const message = this.open.get(streamId);
    if (!message) return;
    const chunk =
      given.type === 'tool-result' && given.content
        ? { ...given, content: truncateToolResult(given.content) }
        : given;
    if (chunk.type === 'text') message.text += chunk.content ?? '';
    message.parts = appendStreamChunk(message.parts, chunk);
    message.gatewayTrouble = gatewayTroubleAfter(message.gatewayTrouble, chunk);
    if (chunk.type === 'text') this.scheduler.schedule(streamId);
    else if (chunk.type !== 'stream-notice') this.scheduler.soon(streamId);
    this.tell(message, chunk);
  }

  /** Ends the message with what the user should read of it; an error becomes its last part. */
  async complete(streamId: string, error?: string): Promise<void> {
    const message = this.open.get(streamId);
    if (!message) return;
    if (this.isDeleted(message)) {
      this.cancel(streamId);
      return;
    }
    if (error) message.parts = [...message.parts, { type: 'error', content: error }];
    logParsing(message);
    this.open.delete(streamId);
    this.scheduler.dispose(streamId);
    const { projectId, stageId, messageId, parts } = message;
    try {
      this.sessions.upsertMessageInSession(projectId, stageId, {
        id: messageId,
        role: 'assistant',
        content: getDelegationDisplayText(message.text),
        parts: parts.length > 0 ? parts : undefined,
        timestamp: new Date().toISOString(),
        workflowRunId: message.runId,
        workflowStepId: message.stepId,
        workflowAgentId: message.agentId,
      });
    } finally {
      this.tell(message, { type: 'done', doneReason: 'complete' });
    }
  }

  /** What was stored so far stays. */
  cancel(streamId: string): void {
    const message = this.open.get(streamId);
    if (!message) return;
    this.open.delete(streamId);
    this.scheduler.dispose(streamId);
    this.tell(message, { type: 'done', doneReason: 'superseded' });
  }

  cancelRun(runId: string): void {
    for (const [streamId, message] of [...this.open]) if (message.runId === runId) this.cancel(streamId);
  }

  /** Takes back all that a run has written, in every chat. */
  deleteRun(runId: string): void {
    this.cancelRun(runId);
    const sql = 'DELETE FROM chat_messages WHERE workflow_run_id = ?';
    this.sessions.database.execute({ sql, args: [runId] });
  }

  /** The messages that a run is writing now, as far as they have come; `stage` names the chat of each. */
  listOpen(runId: string): ChatMessage[] {
    return [...this.open.values()]
      .filter((message) => message.runId === runId)
      .map((message) => ({
        id: message.messageId,
        role: 'assistant',
        content: message.text,
        parts: message.parts,
        timestamp: new Date().toISOString(),
        stage: message.stageId,
        isStreaming: true,
        gatewayTrouble: message.gatewayTrouble,
        workflowRunId: runId,
        workflowStepId: message.stepId,
        workflowAgentId: message.agentId,
      }));
  }

  /** The same as `push` for who knows the message and not its stream. Answers whether it is open. */
  pushTo(messageId: string, chunk: StreamChunk): boolean {
    const [streamId] = [...this.open].find(([, message]) => message.messageId === messageId) ?? [];
    if (streamId) this.push(streamId, chunk);
    return streamId !== undefined;
  }

  private store(streamId: string): void {
    const message = this.open.get(streamId);
    if (!message) return;
    if (this.isDeleted(message)) {
      this.cancel(streamId);
      return;
    }
    this.sessions.writer.upsertWorkflowMessage({ ...message, content: message.text });
    message.isStored = true;
  }

  /** The user has taken it back meanwhile, and must not meet it again. */
  private isDeleted({ isStored, messageId }: OpenMessage): boolean {
    const statement = { sql: 'SELECT 1 FROM chat_messages WHERE id = ?', args: [messageId] };
    return isStored && this.sessions.database.execute(statement).rows.length === 0;
  }

  private tell(
    { projectId, stageId, runId, stepId, agentId, messageId }: OpenMessage,
    chunk: StreamChunk,
  ): void {
    this.send({ projectId, stageId, runId, stepId, agentId, messageId, chunk });
  }
}

/** Shows in the log how well agents keep to the form in which they are asked to answer. */
function logParsing({ agentId, text }: OpenMessage): void {
  const { source, artifact, chatSummary } = splitDelegationOutput(text);
  const line = {
    event: 'delegation_parse_result',
    primitiveId: agentId,
    parseSource: source,
    artifactBytes: Buffer.byteLength(artifact),
    chatSummaryBytes: Buffer.byteLength(chatSummary),
  };
  console.info(JSON.stringify(line));
}
