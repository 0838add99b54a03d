import { rememberSecret } from '../../secrets';
import type { Agent, AgentConfig, Per } from '../AgentConfig';
import type { RequestContext } from '../context';
import { DELEGATION_TOOL_PREFIX } from '../names';
import { type SpanRecorder, startSpan } from '../spans/spans';
import type { Answer, Question, RunState } from '../state';
import type { ModelEndpoint } from '../types/models';
import type { CompletionScorer, DelegationHooks, RunOptions, ToolResultRecord } from '../types/runs';
import type { AgentTool, ToolMap } from '../types/tools';
import { withoutLargeMedia } from '../withoutMedia';
import { delegationTool } from './delegationTool';
import type { IdleClock } from './IdleClock';
import { TurnTools } from './TurnTools';

/** What a run and its sub-agents share. */
export interface RunScope {
  runId: string;
  requestContext: RequestContext;
  /** Aborted when the run ends before its time, whatever the cause. */
  signal: AbortSignal;
  idle: IdleClock;
  patienceMs: number | undefined;
  questions: NonNullable<RunOptions['questions']>;
  recorder: SpanRecorder | undefined;
  /** The result of `work`, or a rejection as soon as the run is aborted. */
  wait<T>(work: Promise<T>): Promise<T>;
  /** Works a turn off, up to its end or to a question for the user. */
  work(turn: Turn, answer?: Answer): Promise<Question | undefined>;
}

/** One agent at work in one stream. Nothing of it outlives the stream but its state. */
export interface Turn {
  config: AgentConfig;
  state: RunState;
  scope: RunScope;
  instructions: string;
  endpoint: ModelEndpoint;
  tools: TurnTools;
  subAgents: ReadonlyMap<string, { key: string; agent: Agent }>;
  maxSteps: number;
  jsonObject: boolean;
  /** Not any more when the model's service has refused the run's pictures. */
  showsPictures: boolean;
  callbacks: TurnCallbacks;
  /** Filled when somebody will ask for the results of all calls. */
  results?: ToolResultRecord[];
  emit(type: string, payload: Record<string, unknown>): void;
  /** Resolves when the reader has handled everything sent so far. */
  settled(): Promise<void>;
}

export interface TurnCallbacks {
  delegation?: DelegationHooks;
  onIteration?: RunOptions['onIteration'];
  scorers?: CompletionScorer[];
  customContext?: Record<string, unknown>;
}

const DEFAULT_MAX_STEPS = 20;

/** Works out folders, instructions, model and tools for a turn, in this order; the first failure is the run's. */
export async function prepareTurn(
  config: AgentConfig,
  c: Pick<Turn, 'state' | 'scope' | 'callbacks' | 'emit' | 'settled' | 'results'> & {
    maxSteps?: number;
    jsonObject?: boolean;
    toolsets?: Record<string, ToolMap>;
    serverTools?: RunOptions['serverTools'];
    moreInstructions?: string;
  },
): Promise<Turn> {
  const { requestContext, recorder } = c.scope;
  await config.workspace?.open(requestContext);
  const instructions = [await per(config.instructions, requestContext), c.moreInstructions];
  const endpoint = await per(config.model, requestContext);
  // Before the first span: the user may have written it into the request.
  rememberSecret(endpoint.apiKey);

  const tools = new Map<string, AgentTool>();
  const add = (map: ToolMap = {}) => {
    for (const tool of Object.values(map)) tools.set(tool.id, tool);
  };
  add(config.workspace?.fileTools);
  for (const processor of config.inputProcessors ?? []) {
    const span = startSpan(recorder, 'processor_run', c.state.thread, () => ({ processor: processor.id }));
    const prepared = await processor.prepare({ requestContext });
    span.end({ output: { tools: Object.keys(prepared.tools ?? {}) } });
    add(prepared.tools);
  }
  add(await per(config.tools ?? {}, requestContext));
  for (const toolset of Object.values(c.toolsets ?? {})) add(toolset);

  const subAgents = new Map(
    Object.entries(config.subAgents ?? {}).map(([key, agent]) => [
      `${DELEGATION_TOOL_PREFIX}${key}`,
      { key, agent },
    ]),
  );
  const turnTools = new TurnTools({
    tools: [...tools.values()],
    delegations: [...subAgents].map(([, { key }]) => delegationTool(key)),
    servers: await (c.serverTools ?? config.serverTools)?.(),
  });

  return {
    ...c,
    config,
    instructions: withoutLargeMedia(instructions.filter(Boolean).join('\n\n')),
    endpoint,
    tools: turnTools,
    subAgents,
    maxSteps: c.maxSteps ?? config.maxSteps ?? DEFAULT_MAX_STEPS,
    jsonObject: c.jsonObject ?? false,
    showsPictures: true,
  };
}

async function per<T>(value: Per<T>, requestContext: RequestContext): Promise<T> {
  return typeof value === 'function' ? (value as (a: object) => T | Promise<T>)({ requestContext }) : value;
}

/** Calls a hook or callback: the reader has caught up by then, and the idle clock stands still, since it may ask the user. */
export function callHook<T>(turn: Turn, hook: () => Promise<T>): Promise<T> {
  const { idle, wait } = turn.scope;
  return idle.pause(async () => {
    await wait(turn.settled());
    return wait(hook());
  });
}
