import { randomUUID } from 'node:crypto';
import type { EventPayload } from '../../../bridge';
import {
  appendStreamChunk,
  type ChatMessage,
  isBenignStreamError,
  type MessagePart,
  mapAgentStreamEvent,
  mergeMessagePart,
  type StoredToolCall,
  type StreamChunk,
} from '../../../common/chat';
import { textOf } from '../../../common/json';
import { SUB_AGENT_MAX_STEPS, stageDocumentFileName } from '../../../common/pipeline';
import type { VisualSpec } from '../../../common/visualSpec';
import {
  type Agent,
  type InputMessage,
  RequestContext,
  type RunOptions,
  type StreamEvent,
  type ToolMap,
} from '../../../platform/agents';
import { readTextIfThere } from '../../../platform/files';
import { applyEpisodeScopedRequestContext } from '../../canvas';
import { buildProjectContextPrompt, type ProjectContextFields } from '../../instructions';
import { getProjectDir, readProjectById, resolveSafePath } from '../../projects';
import { explainFailure, translateMain } from '../../requests';
import { explainCut } from '../explainCut';
import { buildInteractionDecisionText } from '../runs/interactionDecision';
import { PendingResolverMap } from '../runs/PendingResolverMap';
import { agentStatusTracker } from '../status/AgentStatusTracker';
import { buildApprovalArgsPreview } from '../supervisor/toolArgsPreview';
import type { AgentAccess } from './agentAccess';
import type { ChatSessions } from './ChatSessions';
import { buildOutputFormatPrompt, resolveAgentId } from './directChatRules';

export interface DirectChatRequest extends ProjectContextFields {
  projectId: string;
  stageId: string;
  streamId: string;
  message: string;
  agentId?: string;
  userMessageId?: string;
  assistantMessageId?: string;
  activeSkills?: string[];
  /** Stored with both messages, and sent with each chunk. */
  stage?: string;
  attachmentStageIds?: string[];
  outputFormat?: string;
  model?: string;
  visualSpec?: VisualSpec;
}

interface Chat {
  projectId: string;
  messageIds: string[];
  controller: AbortController;
  ended: Promise<unknown>;
}

export interface DirectChatWindow {
  streamMessage(message: EventPayload<'chat:streamMessage'>): void;
  toolApprovalRequest(request: EventPayload<'chat:toolApprovalRequest'>): void;
}

/** Talks with one agent in the chat of its stage. */
export class DirectChats {
  /** By stream id. */
  private readonly chats = new Map<string, Chat>();
  private readonly approvals = new PendingResolverMap<boolean>();

  constructor(
    private readonly sessions: ChatSessions,
    private readonly access: AgentAccess,
  ) {}

  /** Resolves when the agent's stream has ended; its chunks, and its questions, go to the window that asked. */
  async sendMessage(request: DirectChatRequest, window: DirectChatWindow): Promise<void> {
    const { projectId, streamId } = request;
    const userMessageId = request.userMessageId ?? randomUUID();
    const assistantMessageId = request.assistantMessageId ?? randomUUID();
    const agentId = resolveAgentId(request.agentId, request.message);
    const controller = new AbortController();
    const turn = new DirectTurn(
      { ...request, userMessageId, assistantMessageId, agentId },
      { sessions: this.sessions, access: this.access, signal: controller.signal, window },
      (toolCallId) => this.approvals.wait(`${streamId}:${toolCallId}`),
    );
    agentStatusTracker.startRun(streamId, agentId);
    const ended = turn.run();
    const messageIds = [userMessageId, assistantMessageId];
    this.chats.set(streamId, { projectId, messageIds, controller, ended: ended.catch(() => {}) });
    try {
      const error = await ended;
      if (controller.signal.aborted) agentStatusTracker.cancelRun(streamId, agentId);
      else if (error) agentStatusTracker.failRun(streamId, agentId, error);
      else agentStatusTracker.completeRun(streamId, agentId);
    } catch (error) {
      if (controller.signal.aborted) {
        agentStatusTracker.cancelRun(streamId, agentId);
        return;
      }
      const content = explainFailure(error, 'Unknown streaming error');
      agentStatusTracker.failRun(streamId, agentId, content);
      window.streamMessage({ projectId, streamId, chunk: { type: 'error', content } });
      throw error;
    } finally {
      this.chats.delete(streamId);
      // The window may show it at work, or its question.
      if (controller.signal.aborted) window.streamMessage({ projectId, streamId, chunk: { type: 'done' } });
    }
  }

  /** Answers whether the chat waited for it. */
  answerApproval(streamId: string, toolCallId: string, approved: boolean): boolean {
    return this.approvals.resolve(`${streamId}:${toolCallId}`, approved);
  }

  abort(streamId: string): void {
    this.chats.get(streamId)?.controller.abort();
    this.approvals.rejectMatching(`${streamId}:`, new Error('Tool approval cancelled'));
  }

  /** Ends the chats that these messages belong to, for who deletes them. */
  endChatsOf(messageIds: readonly string[]): Promise<void> {
    return this.endWhere((chat) => chat.messageIds.some((id) => messageIds.includes(id)));
  }

  /** For a project that goes away. */
  endProject(projectId: string): Promise<void> {
    return this.endWhere((chat) => chat.projectId === projectId);
  }

  private async endWhere(test: (chat: Chat) => boolean): Promise<void> {
    for (const [streamId, chat] of [...this.chats]) {
      if (!test(chat)) continue;
      this.abort(streamId);
      await chat.ended;
    }
  }
}

/** What the agent is told of the conversation: gateways refuse one of years. */
const LONGEST_HISTORY = 200;

interface TurnServices {
  sessions: ChatSessions;
  access: AgentAccess;
  signal: AbortSignal;
  window: DirectChatWindow;
}

type TurnRequest = DirectChatRequest &
  Required<Pick<DirectChatRequest, 'userMessageId' | 'assistantMessageId' | 'agentId'>>;

/** One message to one agent, from its storage to the stored reply. */
class DirectTurn {
  private parts: MessagePart[] = [];
  private readonly toolCalls = new Map<string, StoredToolCall>();
  private reasoning = '';
  /** Where that of the model's newest step begins. */
  private stepStart = 0;
  private error: string | undefined;

  constructor(
    private readonly request: TurnRequest,
    private readonly services: TurnServices,
    private readonly waitForApproval: (toolCallId: string) => Promise<boolean>,
  ) {}

  /** Answers the error that the reply ended with. Throws when there was no reply at all. */
  async run(): Promise<string | undefined> {
    const { request, services } = this;
    services.sessions.addUserMessage(request);
    const agent = services.access.getAgent(request.agentId);
    if (!agent) throw new Error(`Agent not found: ${request.agentId}`);
    const work = () => this.talk(agent);
    await (services.access.withModels?.(request.model, work) ?? work());
    return services.signal.aborted ? undefined : this.finish();
  }

  private async talk(agent: Agent): Promise<void> {
    const { signal } = this.services;
    const options = await this.buildOptions();
    let stream = await agent.stream(await this.buildMessages(), options);
    while (stream.fullStream) {
      let question: StreamEvent | undefined;
      for await (const event of stream.fullStream) {
        if (signal.aborted) return;
        if (event.type === 'tool-call-approval') question = event;
        else this.take(event);
      }
      if (!question) return;
      const call = { runId: stream.runId, toolCallId: String(question.payload.toolCallId) };
      const isApproved = await this.askForApproval(question);
      stream = await (isApproved ? agent.approve(call, options) : agent.decline(call, options));
    }
    throw new Error('Agent stream did not provide a readable stream');
  }

  private take(event: StreamEvent): void {
    this.keepReasoning(event);
    const cut = explainCut(event);
    const chunk: StreamChunk | undefined = cut
      ? { type: 'error', content: cut }
      : mapAgentStreamEvent(event, [], [], this.toolCalls);
    if (!chunk) return;
    if (chunk.type === 'error') {
      if (isBenignStreamError(chunk.content ?? '', this.parts)) return;
      this.error = chunk.content;
    } else {
      this.parts = appendStreamChunk(this.parts, chunk);
    }
    this.send(chunk);
  }

  private keepReasoning({ type, payload }: StreamEvent): void {
    if (type === 'reasoning-delta') this.reasoning += textOf(payload.text) ?? '';
    if (type === 'step-start') this.stepStart = this.reasoning.length;
    // The step begins anew after a wait, and thinks it all again.
    if (type === 'gateway-wait') this.reasoning = this.reasoning.slice(0, this.stepStart);
  }

  private async askForApproval({ payload }: StreamEvent): Promise<boolean> {
    const { projectId, stageId, streamId } = this.request;
    const toolCallId = String(payload.toolCallId);
    const toolName = textOf(payload.toolName) ?? 'unknown';
    const args = buildApprovalArgsPreview(toolName, JSON.stringify(payload.args ?? {}, null, 2));
    const answer = this.waitForApproval(toolCallId);
    const request = { projectId, stageId, streamId, toolCallId, toolName, args };
    this.services.window.toolApprovalRequest(request);
    const isApproved = await answer;
    const kind = isApproved ? 'tool_approve' : 'tool_decline';
    const content = buildInteractionDecisionText({ kind, toolName }, translateMain);
    this.parts = mergeMessagePart(this.parts, {
      type: 'user-decision',
      content,
      toolCallId,
      status: 'complete',
    });
    this.send({ type: 'user-decision', content, toolCallId });
    return isApproved;
  }

  /** Stores the reply, with its error when there was one. */
  private finish(): string | undefined {
    const { projectId, stageId, assistantMessageId, stage, activeSkills } = this.request;
    const isEmpty = this.parts.length === 0;
    const error = this.error ?? (isEmpty ? 'Stream ended unexpectedly' : undefined);
    const parts: MessagePart[] = error ? [...this.parts, { type: 'error', content: error }] : this.parts;
    const reply: ChatMessage = {
      id: assistantMessageId,
      role: 'assistant',
      content: parts.flatMap(({ type, content }) => (type === 'text' ? content : [])).join(''),
      parts,
      timestamp: new Date().toISOString(),
      toolCalls: this.toolCalls.size > 0 ? [...this.toolCalls.values()] : undefined,
      stage,
      activeSkills,
      reasoningContent: this.reasoning || undefined,
    };
    this.services.sessions.upsertMessageInSession(projectId, stageId, reply);
    if (isEmpty && error) this.send({ type: 'error', content: error });
    else if (!error) this.send({ type: 'done', stageStatus: stage ?? stageId });
    return error;
  }

  private send(chunk: StreamChunk): void {
    const { projectId, streamId, stage } = this.request;
    this.services.window.streamMessage({ projectId, streamId, chunk: { ...chunk, stage } });
  }

  private async buildMessages(): Promise<InputMessage[]> {
    const { request, services } = this;
    const { projectId, stageId, activeSkills = [] } = request;
    const project = await readProjectById(projectId);
    const context = buildProjectContextPrompt({
      ...request,
      projectRootDir: getProjectDir(projectId),
      sourceMaterial: project?.shortDramaProfile?.sourceMaterial,
    });
    const histories = await services.sessions.getProjectHistories(projectId, [stageId], LONGEST_HISTORY);
    const history = histories[stageId] ?? [];
    const skills = activeSkills.length > 0 ? await services.access.describeActiveSkills?.(activeSkills) : '';
    const extra = [await this.readAttachments(), buildOutputFormatPrompt(request.outputFormat), skills];
    return [
      { role: 'system', content: context },
      ...history.map(toInputMessage),
      ...extra.flatMap((content) => (content ? { role: 'system' as const, content } : [])),
    ];
  }

  private async readAttachments(): Promise<string> {
    const { projectId, attachmentStageIds = [] } = this.request;
    const texts: string[] = [];
    for (const stageId of attachmentStageIds) {
      const content = await readStageText(projectId, stageId);
      if (content === undefined) console.warn(`[chat] Failed to load stage attachment: ${stageId}`);
      else texts.push(`--- Stage: ${stageId} (${stageId}) ---\n${content}`);
    }
    return texts.length > 0 ? ['Attached stage docs:', ...texts].join('\n\n') : '';
  }

  private async buildOptions(): Promise<RunOptions> {
    const { request, services } = this;
    const { projectId, stageId, model } = request;
    const requestContext = new RequestContext([
      ['projectId', projectId],
      ['stageId', stageId],
      ...(model ? [['composerModel', model] as const] : []),
    ]);
    await applyEpisodeScopedRequestContext(requestContext, projectId);
    const tools: ToolMap = (await services.access.getToolServerTools?.()) ?? {};
    const hasTools = Object.keys(tools).length > 0;
    const needsTools = hasTools || !!request.activeSkills?.length;
    const session = await services.sessions.getSession(projectId, stageId);
    return {
      memory: { thread: session.threadId, resource: `${projectId}_${stageId}` },
      requestContext,
      ownHistory: true,
      toolsets: hasTools ? { mcp: tools } : undefined,
      responseFormat: needsTools ? 'text' : 'json_object',
      maxSteps: needsTools ? SUB_AGENT_MAX_STEPS : undefined,
      abortSignal: services.signal,
    };
  }
}

function toInputMessage({ role, content, reasoningContent }: ChatMessage): InputMessage {
  return { role, content, ...(reasoningContent && { reasoning_content: reasoningContent }) };
}

/** Nothing for a document that cannot be read, or would lie outside of the project. */
async function readStageText(projectId: string, stageId: string): Promise<string | undefined> {
  try {
    return await readTextIfThere(resolveSafePath(projectId, stageDocumentFileName(stageId)));
  } catch {
    return undefined;
  }
}
