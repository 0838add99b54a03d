import type { Agent } from '../AgentConfig';
import type { RequestContext } from '../context';
import type { AgentStorage } from '../storage/storage';
import type { StreamEvent } from '../types/runs';
import type { ToolMap } from '../types/tools';

/** What a step finds of the runtime that executes it. */
export interface StepRuntime {
  getAgent(id: string): Agent | undefined;
  /** A catalogue for readers; agents hold tools of their own. */
  readonly tools: ToolMap;
  readonly storage: AgentStorage;
}

export interface StepContext<State> {
  /** The run's input for the first step, then what the step before answered. */
  input: unknown;
  /** One object for the whole run: it always holds what was set last. */
  state: State;
  /** Stores the state at once. */
  setState(next: State): Promise<void>;
  runId: string;
  requestContext: RequestContext;
  runtime: StepRuntime;
  /** Aborted when the run is suspended or cancelled; agents started in the step follow it by themselves. */
  abortSignal: AbortSignal;
  resumeData?: unknown;
  writer?: StepWriter;
}

export interface StepWriter {
  write(chunk: object): Promise<void>;
  /** Passes on an agent's events. Rejects when the agent failed, was interrupted or asked the user. */
  pipe(events: ReadableStream<StreamEvent>): Promise<void>;
}

export interface WorkflowStep {
  id: string;
  // biome-ignore lint/suspicious/noExplicitAny: each step knows the type of its state
  execute(step: StepContext<any>): Promise<unknown>;
}
