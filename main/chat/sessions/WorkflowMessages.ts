import { randomUUID } from 'node:crypto';
import type { EventPayload } from '../../../bridge';
import type { ChatMessage, StreamChunk } from '../../../common/chat';
import type { StreamEvent } from '../../../platform/agents';
import { LiveReply } from '../LiveReply';
import { getDelegationDisplayText, splitDelegationOutput } from '../supervisor/delegationOutput';
import type { ChatSessions } from './ChatSessions';
import { withTheirPictures } from './forgetPictures';

interface OpenMessage {
  projectId: string;
  stageId: string;
  runId: string;
  /** The workflow's step, or the key under which the orchestrator delegated. */
  stepId: string;
  agentId: string;
  /** The one that the agent works on. */
  episodeId?: string;
  messageId: string;
  reply: LiveReply;
  isStored: boolean;
}

/**
 * What agents do for the orchestrator, or in a workflow, as messages in the chats of their stages: stored while they
 * grow, and shown by every window as they come. Calls for a message that is not open are ignored.
 */
export class WorkflowMessages {
  /** By stream id. */
  private readonly open = new Map<string, OpenMessage>();

  constructor(
    private readonly sessions: ChatSessions,
    private readonly send: (chunk: EventPayload<'chat:workflow-chunk'>) => void,
  ) {}

  /** Nothing is stored before the first chunk. */
  create(
    projectId: string,
    stageId: string,
    runId: string,
    stepId: string,
    agentId: string,
    episodeId?: string,
  ) {
    const streamId = randomUUID();
    const messageId = randomUUID();
    const message = { projectId, stageId, runId, stepId, agentId, episodeId, messageId };
    const reply = new LiveReply({
      tell: (chunk) => this.tell(message, chunk),
      store: () => this.store(streamId),
    });
    this.open.set(streamId, { ...message, reply, isStored: false });
    return { streamId, messageId };
  }

  /** Takes an event of the agent's stream. */
  hear(streamId: string, event: StreamEvent): void {
    this.open.get(streamId)?.reply.hear(event);
  }

  /** What the agent has said so far. */
  textOf(streamId: string): string {
    return this.open.get(streamId)?.reply.text ?? '';
  }

  /** Ends the message with what the user should read of it; an error becomes its last part. */
  async complete(streamId: string, error?: string, isInterrupted = false): Promise<void> {
    const message = this.open.get(streamId);
    if (!message) return;
    if (this.isDeleted(message)) {
      this.cancel(streamId);
      return;
    }
    logParsing(message);
    this.open.delete(streamId);
    message.reply.close();
    const { projectId, stageId, messageId, reply } = message;
    const parts = error ? [...reply.parts, { type: 'error' as const, content: error }] : reply.parts;
    try {
      this.sessions.storeReply(projectId, stageId, {
        id: messageId,
        role: 'assistant',
        content: getDelegationDisplayText(reply.text),
        parts: parts.length > 0 ? parts : undefined,
        timestamp: new Date().toISOString(),
        isInterrupted,
        episodeId: message.episodeId,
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
    message.reply.close();
    this.tell(message, { type: 'done', doneReason: 'superseded' });
  }

  cancelRun(runId: string): void {
    for (const [streamId, message] of [...this.open]) if (message.runId === runId) this.cancel(streamId);
  }

  /** Takes back all that a run has written, in every chat of its project. */
  async deleteRun(runId: string): Promise<void> {
    this.cancelRun(runId);
    const { database } = this.sessions;
    const [written] = database.execute<{ project_id: string }>({
      sql: `SELECT s.project_id FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
            WHERE m.workflow_run_id = ? LIMIT 1`,
      args: [runId],
    }).rows;
    if (!written) return;
    const sql = 'DELETE FROM chat_messages WHERE workflow_run_id = ?';
    await withTheirPictures(database, written.project_id, () => database.execute({ sql, args: [runId] }));
  }

  /** The messages that a run is writing now, as far as they have come; `stage` names the chat of each. */
  listOpen(runId: string): ChatMessage[] {
    return [...this.open.values()]
      .filter((message) => message.runId === runId)
      .map((message) => ({
        id: message.messageId,
        role: 'assistant',
        content: message.reply.text,
        parts: message.reply.parts,
        timestamp: new Date().toISOString(),
        stage: message.stageId,
        episodeId: message.episodeId,
        isStreaming: true,
        gatewayTrouble: message.reply.gatewayTrouble,
        workflowRunId: runId,
        workflowStepId: message.stepId,
        workflowAgentId: message.agentId,
      }));
  }

  /** The runs that are writing now. */
  runsAtWork(): string[] {
    return [...new Set([...this.open.values()].map(({ runId }) => runId))];
  }

  /** Adds what others have to say in a message. Answers whether it is open. */
  pushTo(messageId: string, chunk: StreamChunk): boolean {
    const message = [...this.open.values()].find((one) => one.messageId === messageId);
    message?.reply.add(chunk);
    return message !== undefined;
  }

  private store(streamId: string): void {
    const message = this.open.get(streamId);
    if (!message) return;
    if (this.isDeleted(message)) {
      this.cancel(streamId);
      return;
    }
    const { text: content, parts } = message.reply;
    this.sessions.writer.upsertWorkflowMessage({ ...message, content, parts });
    message.isStored = true;
  }

  /** The user has taken it back meanwhile, and must not meet it again. */
  private isDeleted({ isStored, messageId }: OpenMessage): boolean {
    const statement = { sql: 'SELECT 1 FROM chat_messages WHERE id = ?', args: [messageId] };
    return isStored && this.sessions.database.execute(statement).rows.length === 0;
  }

  private tell(
    { projectId, stageId, runId, stepId, agentId, messageId }: Omit<OpenMessage, 'reply' | 'isStored'>,
    chunk: StreamChunk,
  ): void {
    this.send({ projectId, stageId, runId, stepId, agentId, messageId, chunk });
  }
}

/** Shows in the log how well agents keep to the form in which they are asked to answer. */
function logParsing({ agentId, reply }: OpenMessage): void {
  const { source, artifact, chatSummary } = splitDelegationOutput(reply.text);
  const line = {
    event: 'delegation_parse_result',
    primitiveId: agentId,
    parseSource: source,
    artifactBytes: Buffer.byteLength(artifact),
    chatSummaryBytes: Buffer.byteLength(chatSummary),
  };
  console.info(JSON.stringify(line));
}
