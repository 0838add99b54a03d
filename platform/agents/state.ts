import type { Entry, EntryCall } from './model/wire';
import type { AnswerEnd, ToolResultRecord } from './types/runs';

// What a run consists of between two steps. All of it is plain JSON, so that a waiting run can be stored.

export interface MemoryPlace {
  threadId: string;
  resourceId: string;
  /** The user's message that the run answers. */
  turnId?: string;
}

export interface RunState {
  /** Where the run's messages are kept; a run without it remembers nothing. */
  thread?: MemoryPlace;
  /** The caller sends the whole conversation itself, so nothing is recalled. */
  ownHistory: boolean;
  transcript: RunEntry[];
  /** Model steps so far, over all continuations. */
  iteration: number;
  /** Those of them since a tool has succeeded last. Missing in runs of earlier versions. */
  idleSteps?: number;
  /** How many steps in a row have brought nothing new. */
  sameSteps?: number;
  /** Everything the agent has said so far. */
  reply: string;
  /** What it said in its newest step. */
  lastText: string;
  /** How that step ended. One that calls tools is no end yet, so the answer is "unfinished". */
  end: AnswerEnd;
  /** How often each feedback was fed back since the last tool call. */
  fedBack: Record<string, number>;
}

export function newRunState(): RunState {
  return {
    ownHistory: false,
    transcript: [],
    iteration: 0,
    reply: '',
    lastText: '',
    end: 'empty',
    fedBack: {},
  };
}

export interface RunEntry extends Entry {
  calls?: Call[];
  /** "request" is the message the run answers; "feedback" was never the user's and is not remembered. */
  kind?: 'observations' | 'request' | 'feedback';
  /** A call of the step was longer than the model's greatest answer. */
  hasCutCall?: boolean;
  /** The run ended in the middle of these words. */
  isBrokenOff?: true;
  /** The user's message that a recalled one belongs to, where it is known. */
  turnId?: string;
  /** Time of the stored message, once there is one. */
  at?: string;
  /** The message could not be stored, and its time is that of the attempt: a long run must be able to leave it out. */
  isUnstored?: boolean;
}

export type CallStatus = 'complete' | 'error' | 'declined' | 'skipped';

export interface Call extends EntryCall {
  phase: CallPhase;
}

export type CallPhase =
  | { at: 'open' }
  /** It can never run: its arguments are no JSON object. */
  | { at: 'unreadable'; problem: string }
  /** Waits until the user allows it. */
  | { at: 'approval' }
  /** The tool itself asks the user. */
  | { at: 'question'; payload: unknown }
  | { at: 'delegation'; delegation: DelegationState }
  /** Its run ended before it. */
  | { at: 'interrupted' }
  | {
      at: 'end';
      status: CallStatus;
      output: string;
      /** The tool has failed, or says so itself; an agent was refused, or has failed. */
      hasFailed?: true;
      /** An agent was at work, and has changed nothing. */
      isUnchanged?: true;
    };

/** A sub-agent at work for a call, or waiting for the user within it. */
export interface DelegationState {
  instructions?: string;
  maxSteps?: number;
  state: RunState;
  results: ToolResultRecord[];
  /** Calls of the sub-agent that the user was asked about: the outer reply shows them and must see them end. */
  asked: string[];
}

/** Another call for which the answer to a question counts, too. */
export type AskedCall = Pick<Call, 'args'> & { toolName: string };

export type Question = {
  toolCallId: string;
  toolName: string;
  /** The key of the sub-agent whose call it is; missing for the run's own agent. */
  askedBy?: string;
} & (
  | { type: 'tool-call-approval'; args: Record<string, unknown>; others?: AskedCall[] }
  | { type: 'tool-call-suspended'; suspendPayload: unknown }
);

export type Answer = { toolCallId: string } & (
  | { kind: 'approve' }
  | { kind: 'decline' }
  | { kind: 'resume'; data: unknown }
);

/** The step that is at work: the newest one, while a call of it has no result. */
export function openStep(state: RunState): RunEntry | undefined {
  const last = state.transcript.at(-1);
  return last?.calls?.some(isOpen) ? last : undefined;
}

export function isOpen({ phase }: Call): boolean {
  return phase.at !== 'end' && phase.at !== 'interrupted';
}

/** What a call asks the user, while it waits for the answer. */
export function questionOf(call: Call): Question | undefined {
  const { id: toolCallId, name: toolName, args, phase } = call;
  if (phase.at === 'approval') return { type: 'tool-call-approval', toolCallId, toolName, args };
  if (phase.at !== 'question') return undefined;
  return { type: 'tool-call-suspended', toolCallId, toolName, suspendPayload: phase.payload };
}

/** The questions of all calls that wait, those of sub-agents included. The first one is asked first. */
export function openQuestions(state: RunState): Question[] {
  return (openStep(state)?.calls ?? []).flatMap((call) =>
    call.phase.at === 'delegation' ? openQuestions(call.phase.delegation.state) : (questionOf(call) ?? []),
  );
}
