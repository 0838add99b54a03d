import type { ZodType } from 'zod';
import type { RequestContext } from '../context';

export type JsonSchema = { [member: string]: unknown };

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
  /** Looks at what others have done: it waits for the calls before it in the same answer. Others run side by side. */
  runsInOrder?: boolean;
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
