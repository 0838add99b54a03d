import type { RequestContext } from './context';
import type { Memory } from './memory/memory';
import type { ModelEndpoint } from './types/models';
import type { InputMessage, InputProcessor, RunOptions, RunStream, WaitingRun } from './types/runs';
import type { ServerTools, ToolMap } from './types/tools';
import type { Workspace } from './types/workspace';

/** Given as it is, or worked out anew for every run. */
export type Per<T> = T | ((a: { requestContext: RequestContext }) => T | Promise<T>);

export interface AgentConfig {
  id: string;
  name: string;
  instructions: Per<string>;
  model: Per<ModelEndpoint>;
  memory: Memory;
  workspace?: Workspace;
  inputProcessors?: InputProcessor[];
  tools?: Per<ToolMap>;
  /** Opened as a run begins. */
  serverTools?(): Promise<ServerTools>;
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
