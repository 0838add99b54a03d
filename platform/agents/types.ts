import type { ZodType } from 'zod';
import type { RequestContext } from './context';
import type { Memory } from './memory/memory';

/** Given as it is, or worked out anew for every run. */
export type Per<T> = T | ((a: { requestContext: RequestContext }) => T | Promise<T>);

// biome-ignore lint/suspicious/noConfusingVoidType: a callback without an opinion simply ends
export type OrNothing<T> = T | undefined | void;

export type JsonSchema = { [member: string]: unknown };

/** A model behind an OpenAI-compatible gateway: `url` ends in "/v1", or is empty when no gateway is set up. */
export interface ModelEndpoint {
  id: string;
  url: string;
  apiKey: string;
}

// Tools

// biome-ignore lint/suspicious/noExplicitAny: one map holds tools of every input and result type
export interface AgentTool<I = any, O = any> {
  /** The name under which the model, the events and the memory know the tool. */
  id: string;
  description: string;
  /** A zod schema, or the JSON schema of a tool server. */
  inputSchema: ZodType<I> | JsonSchema;
  /** Says what `execute` answers. A result that differs is reported in the log and passed on unchanged. */
  outputSchema?: ZodType<O>;
  suspendSchema?: ZodType;
  resumeSchema?: ZodType;
  requireApproval?: boolean | ((input: I) => boolean | Promise<boolean>);
  execute(input: I, context: ToolContext): Promise<O>;
}

export type ToolMap = Record<string, AgentTool>;

export interface ToolContext {
  requestContext: RequestContext;
  toolCallId: string;
  runId: string;
  abortSignal: AbortSignal;
  agent: {
    /** The calling agent's own id, also when it works for another agent. */
    agentId: string;
    toolCallId: string;
    /** The answer to this call's last question, exactly as it was given; the tool judges it itself. */
    resumeData?: unknown;
    /** Asks the user. Resolves at once; what the tool answers after it is dropped, and `resume` runs the tool from its start. */
    suspend(payload: object): Promise<unknown>;
  };
}

// Agents

export interface AgentConfig {
  id: string;
  name: string;
  instructions: Per<string>;
  model: Per<ModelEndpoint>;
  memory: Memory;
  workspace?: Workspace;
  inputProcessors?: InputProcessor[];
  tools?: Per<ToolMap>;
  /** By the key under which this agent delegates to them. */
  subAgents?: Record<string, Agent>;
  maxSteps?: number;
  /** Waiting runs outlive the process, and `resume` finds the open question by itself. */
  resumeSuspendedTools?: boolean;
}

export interface Agent {
  readonly id: string;
  readonly name: string;
  readonly config: AgentConfig;
  getMemory(): Memory | undefined;
  /** Starts a run. Rejects when it cannot start; what fails later is an "error" event. */
  stream(messages: InputMessage[], options?: RunOptions): Promise<RunStream>;
  /** Answers the open question of a run and goes on in a new stream, with the options of this call only. */
  approve(call: { runId: string; toolCallId: string }, options?: RunOptions): Promise<RunStream>;
  decline(call: { runId: string; toolCallId: string }, options?: RunOptions): Promise<RunStream>;
  resume(
    data: unknown,
    run: { runId: string; toolCallId?: string },
    options?: RunOptions,
  ): Promise<RunStream>;
  /** The run as it waits for the user, also when an earlier process has stored it. Undefined when it does not wait. */
  waitingRun(runId: string): WaitingRun | undefined;
  /**
   * Drops a waiting run with its question, and ends its delegations: through the hooks of the stream that asked, or
   * through these when that belonged to an earlier process. Answers false when no such run waits.
   */
  giveUp(runId: string, options?: Pick<RunOptions, 'delegation'>): Promise<boolean>;
}

export interface WaitingRun {
  runId: string;
  /** The text entries of the request context with which the run was at work last. */
  requestContext: Record<string, string>;
  /** What it asks, as the last event of its stream told it: "tool-call-approval" or "tool-call-suspended". */
  question: StreamEvent;
}

export interface InputMessage {
  role: 'system' | 'user' | 'assistant';
  content: string;
  reasoning_content?: string;
}

export interface RunStream {
  runId: string;
  fullStream?: ReadableStream<StreamEvent>;
  /** Text of the last step, once the stream has ended. Rejects when the run failed or was aborted. */
  text(): Promise<string>;
}

/**
 * "gateway-wait" ({@link GatewayWait}) says that the gateway fails and is asked again after a pause, "gateway-back" that
 * it answers. What the model had thought aloud before the fault is then told anew.
 */
export interface StreamEvent {
  type: string;
  runId: string;
  /** Set on the events of a sub-agent, which travel inside "tool-output". */
  from?: 'AGENT';
  payload: Record<string, unknown>;
}

/** Payload of the event "gateway-wait". */
export interface GatewayWait {
  /** Why: the gateway's own words, or those of the network. */
  message: string;
  /** Until it is asked again. */
  pauseMs: number;
  /** Since the first fault. */
  waitedMs: number;
}

export interface RunOptions {
  memory?: { thread: string; resource: string };
  /**
   * The messages are the whole conversation, so nothing is recalled. Without a word of the caller more than one message
   * that is no system message counts as such.
   */
  ownHistory?: boolean;
  /** When a run goes on, text entries that it had and that are missing here come back. */
  requestContext?: RequestContext;
  toolsets?: Record<string, ToolMap>;
  maxSteps?: number;
  responseFormat?: 'text' | 'json_object';
  delegation?: DelegationHooks;
  onIteration?(i: IterationReport): Promise<OrNothing<IterationVerdict>>;
  /** A run ends only when all of them give 1. */
  scorers?: CompletionScorer[];
  customContext?: Record<string, unknown>;
  /** Longest wait for a model, a tool or a sub-agent without any sign of life. 30 minutes by default. */
  maxIdleMs?: number;
  /** How long a failing gateway is asked again before a step fails. Five minutes by default; 0 fails at the first fault. */
  patienceMs?: number;
  abortSignal?: AbortSignal;
  /** What becomes of a question when nobody is there to answer it. */
  questions?: 'ask' | 'approve' | 'decline';
}

export interface IterationReport {
  iteration: number;
  maxIterations?: number;
  /** The reply so far, over all steps and continuations of the run. */
  text: string;
  finishReason: string;
  isFinal: boolean;
}

export interface IterationVerdict {
  continue: boolean;
  feedback?: string;
}

export interface CompletionScorer {
  id: string;
  description: string;
  score(r: {
    requestContext: RequestContext;
    customContext: Record<string, unknown>;
    output: string;
  }): Promise<{ score: 0 | 1; reason: string }>;
}

export interface DelegationHooks {
  onStart?(d: {
    agentKey: string;
    prompt: string;
    runId: string;
    toolCallId: string;
  }): Promise<{ proceed: false; reason: string } | { proceed: true; prompt?: string; maxSteps?: number }>;
  /**
   * A delegation that waited for the user goes on. Told before its sub-agent works again; `restored` when an earlier
   * process began it, so that nothing in this one knows it yet.
   */
  onResume?(d: {
    agentKey: string;
    /** As the sub-agent got it. */
    prompt: string;
    runId: string;
    toolCallId: string;
    restored: boolean;
  }): Promise<void>;
  /** Ends every delegation that `onStart` or `onResume` has seen, refused, failed and aborted ones included. */
  onComplete?(d: DelegationReport): Promise<OrNothing<{ feedback?: string }>>;
  filterMessages?(m: ConversationMessage[]): ConversationMessage[];
}

export interface ConversationMessage {
  role: string;
  content: string;
}

export interface DelegationReport {
  agentKey: string;
  runId: string;
  toolCallId: string;
  /** Text of the sub-agent's last step, or of the refusal. */
  text: string;
  toolResults: ToolResultRecord[];
  error?: Error;
  proof?: unknown;
  /** Ends the run after this delegation: no further model call, callback or scorer. */
  stopLoop(): void;
}

export interface ToolResultRecord {
  toolName: string;
  toolCallId: string;
  result: unknown;
  isError: boolean;
}

/** Adds tools and instructions to a run before it starts. */
export interface InputProcessor {
  id: string;
  prepare(r: { requestContext: RequestContext }): Promise<{ tools?: ToolMap; system?: string }>;
}

// Memory

export interface MemoryThread {
  id: string;
  resourceId: string;
  title: string;
  createdAt: string;
  updatedAt: string;
}

export interface MemoryOptions {
  /** How many messages are recalled while there is no observer model. */
  lastMessages: number;
  observationalMemory: {
    /** Asked for at each use. A bare id names no gateway, so nothing is condensed then. */
    model(): ModelEndpoint | string;
    observation: {
      attachments: boolean;
      /** From here on condensed messages give way to their observations. */
      messageTokens: number;
      /** At `messageTokens` times this a run waits for the observer. */
      blockFactor: number;
      /** Condense an idle thread ahead of time, from half of `messageTokens` on. */
      bufferWhileIdle: boolean;
      instruction: string;
    };
    reflection: { observationTokens: number };
  };
}

// Workspace

/** The folders of one request. */
export interface WorkspaceFiles {
  root: string;
  /** Folders outside the root that may be read, such as those of the skills. */
  readable: string[];
}

export interface Skill {
  /** Name of its folder. */
  id: string;
  /** Name in its front matter, else the id. */
  name: string;
  description: string;
  folder: string;
  /** The whole SKILL.md. */
  content: string;
}

export interface SkillHit {
  id: string;
  name: string;
  description: string;
  score: number;
}

export interface Workspace {
  /** Reads the skills. Until then there are none. */
  init(): Promise<void>;
  skills: {
    refresh(): Promise<void>;
    /** The rule that every looked-up id passes first; may be replaced. */
    normalizeId: (id: string) => string;
    /** With a request context, the skills of its project count too. */
    get(id: string, requestContext?: RequestContext): Promise<Skill | null>;
    search(query: string, limit: number, requestContext?: RequestContext): Promise<SkillHit[]>;
  };
  /** The file tools that are not switched off. */
  readonly fileTools: ToolMap;
  /** Resolves the folders of a request; called at every start of a run, which fails with it. */
  open(requestContext: RequestContext): Promise<WorkspaceFiles>;
}
