import { messageOf } from '../../errors';
import type { RequestContext } from '../context';
import { startSpan } from '../spans/spans';
import { type Answer, type Call, isOpen, type Question, questionOf, type RunEntry } from '../state';
import { checkToolInput } from '../tool';
import type { AgentTool, Picture, ToolContext } from '../types/tools';
import { type CallsOutcome, delegate } from './delegation';
import { finishCall } from './finishCall';
import { keepPictures } from './pictures';
import type { Turn } from './turn';

const NOBODY_TO_ASK =
  'This call needs the approval of the user, who cannot be asked in this run. Go on without it.';

/**
 * Brings every call of a step to its result: ordinary ones side by side, then those that need approval, ask the user,
 * delegate or run in order, one at a time in call order. Stops at the first open question; the answer leads in here again.
 */
export async function settleCalls(turn: Turn, step: RunEntry, answer?: Answer): Promise<CallsOutcome> {
  const calls = step.calls ?? [];
  if (!answer) await turn.scope.wait(Promise.all(calls.map((call) => runIfOrdinary(turn, call))));
  for (const call of calls) {
    if (!isOpen(call)) continue;
    if (turn.subAgents.has(call.name)) {
      const outcome = await delegate(turn, call, answer);
      if (outcome.question) return outcome;
      if (outcome.stopped) {
        for (const open of calls) if (isOpen(open)) skip(turn, open);
        return outcome;
      }
    } else {
      const question = await settleAsked(turn, call, answer?.toolCallId === call.id ? answer : undefined);
      if (question) return { question };
    }
  }
  return {};
}

async function runIfOrdinary(turn: Turn, call: Call): Promise<void> {
  const tool = turn.tools.get(call.name);
  try {
    if (call.phase.at === 'unreadable') throw new Error(call.phase.problem);
    if (!tool) throw new Error(`There is no tool named "${call.name}".`);
    const input = await checkToolInput(tool, call.args);
    if (turn.subAgents.has(call.name)) return;
    if (await needsApproval(tool, input, turn.scope.requestContext)) call.phase = { at: 'approval' };
    else if (!tool.runsInOrder) await execute(turn, call);
  } catch (error) {
    finishFailed(turn, call, error);
  }
}

async function needsApproval(
  tool: AgentTool,
  input: unknown,
  requestContext: RequestContext,
): Promise<boolean> {
  const { requireApproval = false } = tool;
  if (typeof requireApproval === 'boolean') return requireApproval;
  try {
    return await requireApproval(input, requestContext);
  } catch {
    return true;
  }
}

/** The answer to a call before it may have settled the same question for this one. */
async function isStillAsked({ scope, tools }: Turn, { name, args }: Call): Promise<boolean> {
  const tool = tools.get(name);
  const input = tool && (await checkToolInput(tool, args).catch(() => undefined));
  return !input || needsApproval(tool, input, scope.requestContext);
}

/** What an outside server wants to be asked for reaches beyond the studio: nobody but the user approves of it. */
function decideAlone({ scope, tools }: Turn, { name }: Call): Turn['scope']['questions'] {
  return scope.questions === 'approve' && tools.get(name)?.server ? 'decline' : scope.questions;
}

/** A call that waits for those before it, or for the user: acts on the answer, or says what to ask. */
async function settleAsked(
  turn: Turn,
  call: Call,
  answer: Answer | undefined,
): Promise<Question | undefined> {
  const { scope } = turn;
  if (call.phase.at === 'open') {
    await scope.wait(execute(turn, call));
  } else if (call.phase.at === 'approval') {
    const decision = answer?.kind ?? ((await isStillAsked(turn, call)) ? decideAlone(turn, call) : 'approve');
    if (decision === 'decline') {
      const text = answer ? 'The user did not approve this call.' : NOBODY_TO_ASK;
      finishCall(turn, call, { declined: true, text }, 'declined');
      return undefined;
    }
    if (decision !== 'approve') return questionOf(call);
    call.phase = { at: 'open' };
    await scope.wait(execute(turn, call));
  } else if (answer?.kind === 'resume') {
    call.phase = { at: 'open' };
    await scope.wait(execute(turn, call, answer.data));
  }
  return questionOf(call);
}

/** Runs the tool from its start. Never rejects: the call then has a result, or a question for the user. */
async function execute(turn: Turn, call: Call, resumeData?: unknown): Promise<void> {
  const { scope, config } = turn;
  const span = startSpan(scope.recorder, 'tool_call', turn.state.thread, () => ({
    tool: call.name,
    args: call.args,
  }));
  let suspended: { payload: unknown } | undefined;
  const pictures: Picture[] = [];
  const context: ToolContext = {
    requestContext: scope.requestContext,
    toolCallId: call.id,
    runId: scope.runId,
    abortSignal: scope.signal,
    showPicture: (picture) => void pictures.push(picture),
    agent: {
      agentId: config.id,
      toolCallId: call.id,
      resumeData,
      suspend: async (payload) => {
        suspended = { payload };
      },
    },
  };
  let result: unknown;
  let failure: { error: unknown } | undefined;
  try {
    const tool = turn.tools.get(call.name);
    if (!tool) throw new Error(`The tool "${call.name}" is not there any more.`);
    result = await tool.execute(await checkToolInput(tool, call.args), context);
    if (!suspended) await checkResult(tool, result);
  } catch (error) {
    failure = { error };
  }
  scope.idle.touch();
  span.end(suspended ? { output: suspended } : { output: result, ...failure });
  if (suspended && scope.questions === 'ask') {
    call.phase = { at: 'question', ...suspended };
  } else if (suspended) {
    finishFailed(turn, call, new Error('This tool has to ask the user, and nobody is there to answer.'));
  } else if (failure) {
    finishFailed(turn, call, failure.error);
  } else {
    keepPictures(call, pictures);
    finishCall(turn, call, result, 'complete');
  }
}

/** The tool has done its work by now, so a result of another form is the developer's business, not the model's. */
async function checkResult(tool: AgentTool, result: unknown): Promise<void> {
  const checked = await tool.outputSchema?.safeParseAsync(result);
  if (checked?.error)
    console.warn(`[agents] Result of ${tool.id} differs from its schema:`, checked.error.message);
}

function finishFailed(turn: Turn, call: Call, error: unknown): void {
  const text = messageOf(error) || 'The tool failed without a reason.';
  finishCall(turn, call, { success: false, error: text }, 'error');
}

function skip(turn: Turn, call: Call): void {
  finishCall(turn, call, { skipped: true, text: 'Not carried out: the run ended before.' }, 'skipped');
}
