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
  requireApproval?: boolean | ((input: I, requestContext: RequestContext) => boolean | Promise<boolean>);
  /**
   * Calls of one answer that need approval, and for which this names the same, are one question: the user allows all of
   * them or none.
   */
  approvedWith?(input: I, requestContext: RequestContext): string | undefined | Promise<string | undefined>;
  /** Hears what the user has answered to a call that needs approval. */
  onDecision?(isApproved: boolean, requestContext: RequestContext): void;
  /**
   * Looks at what others have done, or builds on it: it waits for the calls before it in the same answer. Others run side
   * by side.
   */
  runsInOrder?: boolean;
  /** Who calls it again, and hears the same, waits for something: his run does not go in circles. */
  isPolled?: boolean;
  /** The outside server that offers it. */
  server?: string;
  execute(input: I, context: ToolContext): Promise<O>;
}

export type ToolMap = Record<string, AgentTool>;

/** The tools of outside servers, for one run. They may change while it works. */
export interface ServerTools {
  /** As they are now, the most wanted first: asked before each step. */
  list(): Promise<ToolMap>;
  /** Hears before each step which of them the model is not offered, since a request may hold only so many. */
  leftOut(tools: readonly AgentTool[]): void;
}

export interface Picture {
  mimeType: string;
  /** In base64. */
  data: string;
}

export interface ToolContext {
  requestContext: RequestContext;
  toolCallId: string;
  runId: string;
  abortSignal: AbortSignal;
  /** Shows the model a picture behind the answers of this step, for as long as the run works. Nothing stores it. */
  showPicture(picture: Picture): void;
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
