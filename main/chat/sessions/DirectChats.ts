/*
 * Sends a user's message to one agent and streams the reply to the window that asked. DirectChats
 * keeps the running chats by stream id, each with its AbortController, and leaves the work to a
 * DirectTurn. The turn stores the message, builds options and prompt, feeds the agent's events to
 * a LiveReply, and stores the result. A tool that needs approval holds the turn on a promise,
 * which answerApproval settles and abort rejects. An aborted turn does not store its reply.
 */
import { randomUUID } from 'node:crypto';
import type { EventPayload } from '../../../bridge';
import {
  type ChatMessage,
  extractStreamErrorMessage,
  isBenignStreamError,
  type MessagePart,
  type StoredToolCall,
  type StreamChunk,
  UNKNOWN_STREAM_ERROR,
} from '../../../common/chat';
import { textOf, tryParseJson } from '../../../common/json';
import { SUB_AGENT_MAX_STEPS, stageDocumentFileName } from '../../../common/pipeline';
import { goesWith, type PlaceFields } from '../../../common/project';
import type { VisualSpec } from '../../../common/visualSpec';
import {
  type Agent,
  type InputMessage,
  RequestContext,
  type RunOptions,
  type StreamEvent,
} from '../../../platform/agents';
import { readTextIfThere } from '../../../platform/files';
import { applyEpisodeScopedRequestContext } from '../../canvas';
import { buildProjectContextPrompt, describeEpisode, type ProjectContextFields } from '../../instructions';
import { describePersona } from '../../personas';
import { fileOf, findPlace, getProjectDir, readProjectById } from '../../projects';
import { explainFailure, translateMain } from '../../requests';
import { explainCut } from '../explainCut';
import { LiveReply } from '../LiveReply';
import { buildInteractionDecisionText } from '../runs/interactionDecision';
import { PendingResolverMap } from '../runs/PendingResolverMap';
import { agentStatusTracker } from '../status/AgentStatusTracker';
import { describeCall } from '../supervisor/describeCall';
import { buildApprovalArgsPreview } from '../supervisor/toolArgsPreview';
import { tellWhoPays } from '../tellWhoPays';
import type { AgentAccess } from './agentAccess';
import type { ChatSessions } from './ChatSessions';
import { buildOutputFormatPrompt, resolveAgentId } from './directChatRules';

export interface DirectChatRequest extends ProjectContextFields, PlaceFields {
  stageId: string;
  streamId: string;
  message: string;
  agentId?: string;
  userMessageId?: string;
  assistantMessageId?: string;
  activeSkills?: string[];
  /** Stored with both messages, and sent with each chunk. */
  stage?: string;
  /**
   * Stages whose documents are read and added to the prompt as system text.
   */
  attachmentStageIds?: string[];
  outputFormat?: string;
  model?: string;
  visualSpec?: VisualSpec;
}

interface Chat extends PlaceFields {
  messageIds: string[];
  controller: AbortController;
  /**
   * Settles when the turn is over and never rejects, so endWhere can wait for it without a catch.
   */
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
  /**
   * Keyed by stream id and tool call id, joined by a colon, so that abort can reject all that one
   * stream waits for.
   */
  private readonly approvals = new PendingResolverMap<boolean>();

  constructor(
    private readonly sessions: ChatSessions,
    private readonly access: AgentAccess,
  ) {}

  /** Resolves when the agent's stream has ended; its chunks, and its questions, go to the window that asked. */
  async sendMessage(request: DirectChatRequest, window: DirectChatWindow): Promise<void> {
    const { projectId, episodeId, streamId } = request;
    // Both ids are settled before the turn starts, because the stored messages and the entry that
    // endChatsOf searches must carry the same ones.
    const userMessageId = request.userMessageId ?? randomUUID();
    const assistantMessageId = request.assistantMessageId ?? randomUUID();
    const agentId = resolveAgentId(request.agentId, request.message);
    const controller = new AbortController();
    const turn = new DirectTurn(
      { ...request, userMessageId, assistantMessageId, agentId },
      { sessions: this.sessions, access: this.access, signal: controller.signal, window },
      (toolCallId) => this.approvals.wait(`${streamId}:${toolCallId}`),
    );
    agentStatusTracker.startRun(streamId, agentId, { projectId, episodeId });
    // This runs up to the turn's first real wait before it returns, so the user's message is
    // stored by then. Nothing else can run before the chat is registered below, and an abort will
    // find it.
    const ended = turn.run();
    const messageIds = [userMessageId, assistantMessageId];
    // The catch serves only those who wait for the end; the error itself still reaches the await
    // below.
    this.chats.set(streamId, { projectId, episodeId, messageIds, controller, ended: ended.catch(() => {}) });
    try {
      // An error that is returned was already sent to the window by the turn, so only the status
      // is left to set. A thrown one was not, and the catch below sends it.
      const error = await ended;
      // The abort must be tested first: an aborted turn returns undefined, which would otherwise
      // count as completed.
      if (controller.signal.aborted) agentStatusTracker.cancelRun(streamId, agentId);
      else if (error) agentStatusTracker.failRun(streamId, agentId, error);
      else agentStatusTracker.completeRun(streamId, agentId);
    } catch (error) {
      // Aborting rejects a waiting approval and may break off the request, so an error is expected
      // here and is not passed on.
      if (controller.signal.aborted) {
        agentStatusTracker.cancelRun(streamId, agentId);
        return;
      }
      const content = explainFailure(error, 'Unknown streaming error');
      agentStatusTracker.failRun(streamId, agentId, content);
      window.streamMessage({ projectId, streamId, chunk: { type: 'error', content } });
      throw error;
    } finally {
      // Runs after the return above as well. An aborted turn skips finish, which otherwise sends
      // the "done" chunk, so it is sent from here.
      this.chats.delete(streamId);
      // The window may show it at work, or its question.
      if (controller.signal.aborted) window.streamMessage({ projectId, streamId, chunk: { type: 'done' } });
    }
  }

  /** Answers whether the chat waited for it. */
  answerApproval(streamId: string, toolCallId: string, approved: boolean): boolean {
    return this.approvals.resolve(`${streamId}:${toolCallId}`, approved);
  }

  /**
   * Both steps are needed: the signal stops a turn that reads a stream, but one that waits for an
   * answer reads nothing and wakes only by the rejection. The colon closes the id, so "s1:" does
   * not fit the keys of stream "s10".
   */
  abort(streamId: string): void {
    this.chats.get(streamId)?.controller.abort();
    this.approvals.rejectMatching(`${streamId}:`, new Error('Tool approval cancelled'));
  }

  /** Ends the chats that these messages belong to, for who deletes them. */
  endChatsOf(messageIds: readonly string[]): Promise<void> {
    return this.endWhere((chat) => chat.messageIds.some((id) => messageIds.includes(id)));
  }

  /** For a project, or episodes, that go away. */
  endProject(projectId: string, episodeIds?: readonly string[]): Promise<void> {
    return this.endWhere((chat) => goesWith({ projectId, episodeIds }, chat));
  }

  private async endWhere(test: (chat: Chat) => boolean): Promise<void> {
    // The copy keeps out chats that begin while this waits.
    for (const [streamId, chat] of [...this.chats]) {
      if (!test(chat)) continue;
      this.abort(streamId);
      // Whoever deletes messages or projects can go on after this, knowing that the turn no longer
      // runs.
      await chat.ended;
    }
  }
}

const ENDED_EARLY = 'Stream ended unexpectedly';

/** What the agent is told of the conversation: gateways refuse one of years. */
const LONGEST_HISTORY = 200;

interface TurnServices {
  sessions: ChatSessions;
  access: AgentAccess;
  signal: AbortSignal;
  window: DirectChatWindow;
}

/**
 * The fields that sendMessage fills in are required here, so the turn need not deal with missing
 * ids.
 */
type TurnRequest = DirectChatRequest &
  Required<Pick<DirectChatRequest, 'userMessageId' | 'assistantMessageId' | 'agentId'>>;

/** One message to one agent, from its storage to the stored reply. */
class DirectTurn {
  private readonly reply = new LiveReply({ tell: (chunk) => this.send(chunk) });
  private error: string | undefined;

  constructor(
    private readonly request: TurnRequest,
    private readonly services: TurnServices,
    private readonly waitForApproval: (toolCallId: string) => Promise<boolean>,
  ) {}

  /** Answers the error that the reply ended with. Throws when there was no reply at all. */
  async run(): Promise<string | undefined> {
    const { request, services } = this;
    // Must come before talk: buildMessages reads the history back from storage, and that is how
    // the new message reaches the agent. It also stays in the chat when the agent is not found.
    services.sessions.addUserMessage(request);
    const agent = services.access.getAgent(request.agentId);
    if (!agent) throw new Error(`Agent not found: ${request.agentId}`);
    const work = () => this.talk(agent);
    // Without withModels the left side is undefined, and the work runs directly.
    await (services.access.withModels?.(request.model, work) ?? work());
    // A reply that failed on its way still goes to finish, which stores what has arrived together
    // with the error.
    return services.signal.aborted ? undefined : this.finish();
  }

  private async talk(agent: Agent): Promise<void> {
    const { signal } = this.services;
    // The same options serve the first stream and those after an approval, so thread, tools and
    // abort signal stay the same throughout.
    const options = await this.buildOptions();
    this.reply.preface = tellWhoPays();
    let stream = await agent.stream(await this.buildMessages(), options);
    // Each round reads one stream to its end. A question leads to an answer and a new stream,
    // which the next round reads; without a question the method returns.
    while (stream.fullStream) {
      let question: StreamEvent | undefined;
      for await (const event of stream.fullStream) {
        if (signal.aborted) return;
        if (event.type === 'error')
          return this.fail(extractStreamErrorMessage(event) ?? UNKNOWN_STREAM_ERROR);
        if (event.type === 'abort') return this.fail(ENDED_EARLY);
        // Only remembered here: the rest of the stream is heard first, and the user is asked after
        // it.
        if (event.type === 'tool-call-approval') question = event;
        else this.reply.hear(event);
      }
      if (!question) {
        // Only a stream without a question is the end of the reply. A cut reply counts as failed,
        // and an empty one gets the general message instead of the explanation.
        const { end } = await stream.answer();
        const cut = explainCut(end, this.reply.parts);
        if (cut) this.fail(end === 'empty' ? ENDED_EARLY : cut);
        return;
      }
      const call = { runId: stream.runId, toolCallId: String(question.payload.toolCallId) };
      const isApproved = await this.askForApproval(question);
      stream = await (isApproved ? agent.approve(call, options) : agent.decline(call, options));
    }
    // Reached only when a stream, the first or a later one, has no fullStream.
    throw new Error('Agent stream did not provide a readable stream');
  }

  private fail(error: string): void {
    // A benign error is neither sent nor kept, so finish treats the reply as a good one.
    if (isBenignStreamError(error, this.reply.parts)) return;
    this.error = error;
    this.send({ type: 'error', content: error });
  }

  private async askForApproval({ payload }: StreamEvent): Promise<boolean> {
    const { projectId, stageId, streamId } = this.request;
    const told = await describeCall(this.request, payload);
    const toolCallId = String(payload.toolCallId);
    const toolName = textOf(payload.toolName) ?? 'unknown';
    const args = buildApprovalArgsPreview(toolName, JSON.stringify(payload.args ?? {}, null, 2));
    // The wait begins before the window hears of the question, so even an immediate answer finds
    // it.
    const answer = this.waitForApproval(toolCallId);
    const request = { projectId, stageId, streamId, toolCallId, toolName, args, ...told };
    this.services.window.toolApprovalRequest(request);
    // Throws when the chat is aborted; sendMessage then treats the turn as cancelled.
    const isApproved = await answer;
    const kind = isApproved ? 'tool_approve' : 'tool_decline';
    const content = buildInteractionDecisionText({ kind, toolName }, translateMain);
    // The answer becomes a part of the reply, and is stored with it.
    this.reply.add({ type: 'user-decision', content, toolCallId });
    return isApproved;
  }

  /** Stores the reply, with its error when there was one. */
  private finish(): string | undefined {
    const { projectId, episodeId, stageId, userMessageId, assistantMessageId, stage, activeSkills } =
      this.request;
    const { error } = this;
    const { text, parts, reasoning } = this.reply;
    const toolCalls = listToolCalls(parts);
    const reply: ChatMessage = {
      id: assistantMessageId,
      role: 'assistant',
      content: text,
      parts: error ? [...parts, { type: 'error', content: error }] : parts,
      timestamp: new Date().toISOString(),
      toolCalls: toolCalls.length > 0 ? toolCalls : undefined,
      stage,
      episodeId,
      activeSkills,
      reasoningContent: reasoning || undefined,
      questionId: userMessageId,
    };
    // storeReply does not throw on a full disk, so the turn still ends well and the window gets
    // its "done".
    this.services.sessions.storeReply(projectId, stageId, reply);
    // After an error the window already has the error chunk from fail, and gets no "done".
    if (!error) this.send({ type: 'done', stageStatus: stage ?? stageId });
    return error;
  }

  private send(chunk: StreamChunk): void {
    const { projectId, streamId, stage } = this.request;
    this.services.window.streamMessage({ projectId, streamId, chunk: { ...chunk, stage } });
  }

  private async buildMessages(): Promise<InputMessage[]> {
    const { request, services } = this;
    const { projectId, episodeId, stageId, activeSkills = [] } = request;
    const context = buildProjectContextPrompt({
      ...request,
      projectRootDir: getProjectDir(projectId),
      personaContext: describePersona(),
    });
    // The newest messages, which include the user's message that run has just stored.
    const histories = await services.sessions.getProjectHistories(projectId, [stageId], {
      newest: LONGEST_HISTORY,
    });
    const history = histories[stageId] ?? [];
    const skills = activeSkills.length > 0 ? await services.access.describeActiveSkills?.(activeSkills) : '';
    const episode = episodeId && describeEpisode(episodeId, await readProjectById(projectId));
    const extra = [
      episode,
      await this.readAttachments(),
      buildOutputFormatPrompt(request.outputFormat),
      skills,
    ];
    // The project context comes first, then the history, then the extras, each as a system message
    // of its own. An extra that is empty or undefined leaves no message.
    return [
      { role: 'system', content: context },
      ...history.map(toInputMessage),
      ...extra.flatMap((content) => (content ? { role: 'system' as const, content } : [])),
    ];
  }

  private async readAttachments(): Promise<string> {
    const { attachmentStageIds = [] } = this.request;
    const texts: string[] = [];
    for (const stageId of attachmentStageIds) {
      const content = await readStageText(this.request, stageId);
      // A missing document does not stop the turn: of two stages with one unreadable, the agent
      // gets the other.
      if (content === undefined) console.warn(`[chat] Failed to load stage attachment: ${stageId}`);
      else texts.push(`--- Stage: ${stageId} (${stageId}) ---\n${content}`);
    }
    // With nothing read the heading is dropped too, and buildMessages leaves the attachments out.
    return texts.length > 0 ? ['Attached stage docs:', ...texts].join('\n\n') : '';
  }

  private async buildOptions(): Promise<RunOptions> {
    const { request, services } = this;
    const { projectId, episodeId, stageId, model } = request;
    const requestContext = new RequestContext([
      ['projectId', projectId],
      ['stageId', stageId],
      ...(model ? [['composerModel', model] as const] : []),
    ]);
    await applyEpisodeScopedRequestContext(requestContext, projectId, episodeId);
    const servers = await services.access.openServerTools?.(request.agentId);
    // Access without server tools, or servers that list none, count as 0.
    const hasTools = Object.keys((await servers?.list()) ?? {}).length > 0;
    // Without server tools and active skills the agent must answer with a JSON object and gets no
    // step limit from here. A single tool or skill switches to plain text and SUB_AGENT_MAX_STEPS.
    const needsTools = hasTools || !!request.activeSkills?.length;
    const session = await services.sessions.getSession(projectId, stageId);
    // The user message id names the turn in memory. serverTools hands over the servers opened
    // above instead of opening them again.
    return {
      memory: { thread: session.threadId, resource: `${projectId}_${stageId}`, turn: request.userMessageId },
      requestContext,
      ownHistory: true,
      serverTools: servers && (async () => servers),
      responseFormat: needsTools ? 'text' : 'json_object',
      maxSteps: needsTools ? SUB_AGENT_MAX_STEPS : undefined,
      abortSignal: services.signal,
    };
  }
}

function listToolCalls(parts: readonly MessagePart[]): StoredToolCall[] {
  return parts.flatMap((part) => {
    const { type, toolCallId: id, toolName: name = 'unknown', content } = part;
    // A call without an id cannot be matched with its result, so it is left out.
    if (type !== 'tool-call' || !id) return [];
    const args = tryParseJson(content);
    // Arguments that parse are indented for reading; text that is not JSON, such as a half-written
    // object, is kept as it came.
    const input = args === undefined ? content : JSON.stringify(args, null, 2);
    const result = parts.find((one) => one.type === 'tool-result' && one.toolCallId === id);
    // A call without a result part stays "running", even in a reply that has ended.
    const end = result
      ? { status: 'complete' as const, output: result.content }
      : { status: 'running' as const };
    return [{ id, name, input, ...end }];
  });
}

/** Without its reasoning: each service has a name of its own for that, and some refuse any other. */
function toInputMessage({ role, content }: ChatMessage): InputMessage {
  return { role, content };
}

/** Nothing for a document that cannot be read, or would lie outside of the project. */
async function readStageText(
  { projectId, episodeId }: PlaceFields,
  stageId: string,
): Promise<string | undefined> {
  try {
    const place = await findPlace(projectId, episodeId);
    // The await is needed inside the try: a promise returned without it would reject past the
    // catch, and one unreadable attachment would end the turn.
    return await readTextIfThere(fileOf(place, stageDocumentFileName(stageId)).absolutePath);
  } catch {
    return undefined;
  }
}
