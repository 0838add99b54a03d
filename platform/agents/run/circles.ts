import type { Call, RunEntry } from '../state';
import type { Turn } from './turn';

/** Of the steps in a row that bring nothing new: at this one the model hears of it, ... */
const TOLD_AT = 3;
/** ... and with this one its run ends. */
const ENDS_AT = 5;

const ADVICE = 'Do something else, or end and say what is missing.';
const SAME_ANSWER = `Nothing has changed since you made this call before: its answer still stands above. ${ADVICE}`;
const SAME_STATE = `Nothing has changed by this, as before. ${ADVICE}`;

export const GOES_IN_CIRCLES =
  'The last steps have brought nothing new, so the work ends here. Say in the language of the user what is done, and what is still missing.';

/**
 * Counts the finished step when it has brought nothing new, and tells the model so in the place of answers that it has
 * already. Answers whether the run goes in circles, and has to end.
 */
export function goesInCircles(turn: Turn, step: RunEntry): boolean {
  const { state } = turn;
  // Words are neither new nor old: what is sent back for them has limits of its own.
  if (!step.calls?.length) return false;
  const earlier = state.transcript.flatMap((entry) => (entry === step ? [] : (entry.calls ?? [])));
  if (!step.calls.every((call) => bringsNothing(turn, call, earlier))) {
    state.sameSteps = 0;
    return false;
  }
  state.sameSteps = (state.sameSteps ?? 0) + 1;
  if (state.sameSteps < TOLD_AT) return false;
  for (const call of step.calls) {
    const { phase } = call;
    if (phase.at !== 'end') continue;
    phase.output = hadSameAnswer(call, earlier) ? SAME_ANSWER : `${phase.output}\n\n${SAME_STATE}`;
  }
  turn.config.memory.remember(state.thread, step);
  return state.sameSteps >= ENDS_AT;
}

/** Whether a call has had its very answer before, or has sent an agent who changed nothing. */
function bringsNothing({ tools, subAgents }: Turn, call: Call, earlier: readonly Call[]): boolean {
  const { name, phase } = call;
  const tool = tools.get(name);
  // What an outside server works on may take its time, too.
  if (phase.at !== 'end' || tool?.isPolled || tool?.server !== undefined) return false;
  const isAgent = subAgents.has(name);
  if (isAgent && phase.isUnchanged) return true;
  // An agent is refused for what stands in the project, however the task is put.
  if (isAgent) return phase.hasFailed === true && hadSameAnswer(call, earlier);
  const args = JSON.stringify(call.args);
  return hadSameAnswer(
    call,
    earlier.filter((other) => JSON.stringify(other.args) === args),
  );
}

function hadSameAnswer({ name, phase }: Call, earlier: readonly Call[]): boolean {
  const answer = phase.at === 'end' && phase.output;
  return earlier.some(
    (other) => other.name === name && other.phase.at === 'end' && other.phase.output === answer,
  );
}
