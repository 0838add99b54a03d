import type { RequestContext } from '../context';
import type { ServerTools, ToolMap } from './tools';

// biome-ignore lint/suspicious/noConfusingVoidType: a callback without an opinion simply ends
export type OrNothing<T> = T | undefined | void;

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
}

/**
 * How an answer ended. Only "whole" is all that the agent wanted to say. The others: "cut" at the model's greatest length,
 * "filtered" by the service, "empty", and "unfinished" when the run ended at work, at its limit of steps or because
 * a delegation stopped it. Runs that failed or were aborted have no such end.
 */
export type AnswerEnd = 'whole' | 'cut' | 'filtered' | 'empty' | 'unfinished';

export interface Answer {
  /** Of the last step. */
  text: string;
  end: AnswerEnd;
}

export interface RunStream {
  runId: string;
  fullStream?: ReadableStream<StreamEvent>;
  /** What the run has come to, once the stream has ended. Rejects when it failed or was aborted. */
  answer(): Promise<Answer>;
}

/**
 * "finish" ends a run that has come to its end, and says in `end` how (`AnswerEnd`). "gateway-wait" (with a `GatewayWait`) says that the gateway fails and is asked again after a pause, "gateway-back" that
 * it answers, or is given up. What the model has thought aloud in the step does not count then: it is told anew.
 * "text-taken-back" says that the last `text` was no part of the answer: it comes again as a thought, or was meant as a call.
 */
export interface StreamEvent {
  type: string;
  runId: string;
  /** Set on the events of a sub-agent, which travel inside "tool-output". */
  from?: 'AGENT';
  payload: Record<string, unknown>;
}

export interface RunOptions {
  /** `turn` is the id of the user's message. One that is given again, after a turn that failed, goes on with that turn. */
  memory?: {
    thread: string;
    resource: string;
    turn?: string;
    /** Nothing is recalled but turns whose ids begin like this: the messages tell all that the others have come to. */
    turnsOf?: string;
    /**
     * Of turns whose ids do not begin like this only what was said is recalled, and no calls: what they have read may long
     * be different. What nothing else tells of stays: the calls of the tools in `alsoCallsTo`, what the user has declined,
     * and all calls of a turn that was broken off.
     */
    callsOf?: string;
    alsoCallsTo?: readonly string[];
  };
  /**
   * The messages are the whole conversation, so nothing is recalled. Without a word of the caller more than one message
   * that is no system message counts as such.
   */
  ownHistory?: boolean;
  /** When a run goes on, text entries that it had and that are missing here come back. */
  requestContext?: RequestContext;
  toolsets?: Record<string, ToolMap>;
  /** In place of those that the agent has by itself. */
  serverTools?(): Promise<ServerTools>;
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
  /** What becomes of a question when nobody is there to answer it. Calls of outside servers are never approved so. */
  questions?: 'ask' | 'approve' | 'decline';
}

export interface IterationReport {
  iteration: number;
  /** How many of the newest steps in a row had no tool that succeeded. */
  idleSteps: number;
  maxIterations?: number;
  /** The reply so far, over all steps and continuations of the run. */
  text: string;
  /** Of the newest step. */
  end: AnswerEnd;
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
  /**
   * Ends every delegation that `onStart` or `onResume` has seen, refused, failed and aborted ones included. `success` is
   * what the agent hears; without it only a whole answer counts as one. `isUnchanged` says that nothing has come of it: an
   * agent that goes on delegating so is stopped.
   */
  onComplete?(
    d: DelegationReport,
  ): Promise<OrNothing<{ feedback?: string; success?: boolean; isUnchanged?: boolean }>>;
  /** What of the conversation goes along to this agent. */
  filterMessages?(m: ConversationMessage[], agentKey: string): ConversationMessage[];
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
  /** Missing when the sub-agent has not come to an end: it was refused, failed or aborted. */
  end?: AnswerEnd;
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

/** Adds tools to a run before it starts. */
export interface InputProcessor {
  id: string;
  prepare(r: { requestContext: RequestContext }): Promise<{ tools?: ToolMap }>;
}
