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
  if (answer) await decide(turn, calls, answer);
  else await turn.scope.wait(Promise.all(calls.map((call) => runIfOrdinary(turn, call))));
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
      if (question) return { question: await withOthers(turn, calls, question) };
    }
  }
  return {};
}

async function runIfOrdinary(turn: Turn, call: Call): Promise<void> {
  const tool = turn.tools.get(call.name);
  try {
    if (call.phase.at === 'unreadable') throw new Error(call.phase.problem);
    if (!tool) throw new Error(describeMissing(turn, call));
    const input = await checkToolInput(tool, call.args);
    if (turn.subAgents.has(call.name)) return;
    if (await needsApproval(tool, input, turn.scope.requestContext)) call.phase = { at: 'approval' };
    else if (!tool.runsInOrder) await execute(turn, call);
  } catch (error) {
    finishFailed(turn, call, error);
  }
}

function describeMissing({ tools }: Turn, { name }: Call): string {
  const nearest = tools.nearest(name);
  return `There is no tool named "${name}".${nearest ? ` Did you mean "${nearest}"?` : ''}`;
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

/** Those of a step that wait for approval, and for which one word of the user is enough; the given one among them. */
async function askedTogether(turn: Turn, calls: readonly Call[], toolCallId: string): Promise<Call[]> {
  const waiting = calls.filter(({ phase }) => phase.at === 'approval');
  const given = waiting.find(({ id }) => id === toolCallId);
  if (!given) return [];
  const nameOf = async ({ name, args }: Call) => {
    const tool = turn.tools.get(name);
    try {
      return await tool?.approvedWith?.(await checkToolInput(tool, args), turn.scope.requestContext);
    } catch {
      return undefined;
    }
  };
  const names = await Promise.all(waiting.map(nameOf));
  const wanted = names[waiting.indexOf(given)];
  return waiting.filter((call, at) => call === given || (wanted !== undefined && names[at] === wanted));
}

async function withOthers(turn: Turn, calls: readonly Call[], question: Question): Promise<Question> {
  if (question.type !== 'tool-call-approval') return question;
  const together = await turn.scope.wait(askedTogether(turn, calls, question.toolCallId));
  const others = together.flatMap(({ id, name: toolName, args }) =>
    id === question.toolCallId ? [] : { toolName, args },
  );
  return others.length > 0 ? { ...question, others } : question;
}

/** Applies the word of the user to all calls that he was asked about. */
async function decide(turn: Turn, calls: readonly Call[], { kind, toolCallId }: Answer): Promise<void> {
  if (kind === 'resume') return;
  const { tools, scope } = turn;
  for (const call of await scope.wait(askedTogether(turn, calls, toolCallId))) {
    if (call.id === toolCallId) tools.get(call.name)?.onDecision?.(kind === 'approve', scope.requestContext);
    if (kind === 'approve') call.phase = { at: 'open' };
    else finishCall(turn, call, { declined: true, text: 'The user did not approve this call.' }, 'declined');
  }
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
    const decision = (await isStillAsked(turn, call)) ? decideAlone(turn, call) : 'approve';
    if (decision === 'decline') {
      finishCall(turn, call, { declined: true, text: NOBODY_TO_ASK }, 'declined');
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
