import { startSpan } from '../spans/spans';
import { type Answer, openStep, type Question, type RunEntry, type RunState } from '../state';
import { makeRoom } from './askModel';
import { GOES_IN_CIRCLES, goesInCircles } from './circles';
import { modelStep } from './modelStep';
import { settleCalls } from './settleCalls';
import { callHook, type Turn } from './turn';
import { askForWrittenCall } from './writtenCall';

/** The same feedback is given at most this often without a tool call in between. */
const MOST_REPEATS = 2;

/** Model step, tool calls, callbacks, and again, until the run is done or has a question for the user. */
export async function runSteps(turn: Turn, answer?: Answer): Promise<Question | undefined> {
  const { state, scope, config } = turn;
  const { memory } = config;
  const generation = startSpan(scope.recorder, 'model_generation', state.thread, () => ({
    agent: config.id,
    model: turn.endpoint.id,
  }));
  const replyBefore = state.reply.length;
  try {
    scope.signal.throwIfAborted();
    if (openStep(state)) await renewTools(turn);
    for (let step = openStep(state), given = answer; ; step = undefined, given = undefined) {
      if (!step) {
        await renewTools(turn);
        await makeRoom(turn);
        step = await modelStep(turn);
        // Before its calls begin, and again as each one ends: whatever breaks the run off, the next turn should know of it.
        memory.remember(state.thread, step);
        await askForWrittenCall(turn, step);
      }
      const outcome = await settleCalls(turn, step, given);
      if (outcome.question) return outcome.question;
      turn.emit('step-finish', {});
      if (outcome.stopped) return undefined;
      if (wasCutAgain(state)) {
        state.end = 'cut';
        return undefined;
      }
      if (goesInCircles(turn, step)) {
        await closingStep(turn, GOES_IN_CIRCLES);
        // Whatever it says of its work now, it was stopped in the middle.
        state.end = 'unfinished';
        return undefined;
      }
      if (!(await goesOn(turn, step))) return undefined;
    }
  } finally {
    generation.end({ output: state.reply.slice(replyBefore) });
  }
}

function renewTools({ tools, scope, instructions, state }: Turn): Promise<void> {
  // All that the program tells the agent, without its notes on the conversation.
  const readInstructions = () => {
    const told = state.transcript.filter(({ role, kind }) => role === 'system' && !kind);
    return [instructions, ...told.map(({ text }) => text)].join('\n');
  };
  return scope.wait(tools.renew(readInstructions));
}

/** Each further try would be paid for, and cut as well; unless the same tool has done a part of the work meanwhile. */
function wasCutAgain({ transcript }: RunState): boolean {
  const steps = transcript.filter(({ role }) => role === 'assistant').slice(-2);
  if (steps.length < 2 || !steps.every(({ hasCutCall }) => hasCutCall)) return false;
  const cut = steps.map(({ calls }) => calls?.at(-1)?.name);
  const calls = steps.flatMap((step) => step.calls ?? []);
  return !calls.some(({ name, phase }) => cut.includes(name) && phase.at === 'end' && !phase.hasFailed);
}

/** After a finished step: whether there is another one, and with which feedback. */
async function goesOn(turn: Turn, step: RunEntry): Promise<boolean> {
  const { state, maxSteps } = turn;
  const called = Boolean(step.calls?.length);
  if (called) state.fedBack = {};
  const atLimit = state.iteration >= maxSteps;
  const verdict = await askCallback(turn, called, atLimit);
  if (atLimit) return false;
  if (verdict?.continue === false) {
    if (verdict.feedback) await closingStep(turn, verdict.feedback);
    return false;
  }
  if (verdict?.continue) return feedBack(state, verdict.feedback || (called ? '' : 'Continue.'));
  if (called) return true;
  const reasons = await failedScorers(turn);
  return reasons.length > 0 && feedBack(state, reasons.join('\n'));
}

async function askCallback(turn: Turn, called: boolean, atLimit: boolean) {
  const { onIteration } = turn.callbacks;
  if (!onIteration) return undefined;
  const { state, maxSteps } = turn;
  const report = {
    iteration: state.iteration,
    idleSteps: state.idleSteps ?? 0,
    maxIterations: maxSteps,
    text: state.reply,
    end: state.end,
    isFinal: !called || atLimit,
  };
  return withoutSay(turn, 'The iteration callback', () => onIteration(report));
}

async function failedScorers(turn: Turn): Promise<string[]> {
  const { scorers = [], customContext = {} } = turn.callbacks;
  const reasons: string[] = [];
  for (const scorer of scorers) {
    const subject = { requestContext: turn.scope.requestContext, customContext, output: turn.state.reply };
    const verdict = await withoutSay(turn, `The scorer ${scorer.id}`, () => scorer.score(subject));
    if (verdict && verdict.score !== 1) reasons.push(verdict.reason);
  }
  return reasons;
}

/** A callback that raises has no say; an abort during it ends the run all the same. */
async function withoutSay<T>(turn: Turn, name: string, callback: () => Promise<T>): Promise<T | undefined> {
  try {
    return await callHook(turn, callback);
  } catch (error) {
    turn.scope.signal.throwIfAborted();
    console.error(`[agents] ${name} failed:`, error);
    return undefined;
  }
}

/** Answers false when the feedback has proved fruitless. */
function feedBack(state: RunState, feedback: string): boolean {
  if (!feedback) return true;
  const times = state.fedBack[feedback] ?? 0;
  if (times >= MOST_REPEATS) return false;
  state.fedBack[feedback] = times + 1;
  state.transcript.push({ role: 'user', text: feedback, kind: 'feedback' });
  return true;
}

/** Lets the model close its reply. The reply stands without it, so a failure here fails nothing. */
async function closingStep(turn: Turn, feedback: string): Promise<void> {
  const { state, scope, config } = turn;
  state.transcript.push({ role: 'user', text: feedback, kind: 'feedback' });
  try {
    config.memory.remember(state.thread, await modelStep(turn, { closing: true }));
  } catch (error) {
    scope.signal.throwIfAborted();
    console.warn('[agents] The closing step failed:', error);
  }
}
