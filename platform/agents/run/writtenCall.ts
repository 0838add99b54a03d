import type { RunEntry } from '../state';
import { checkToolInput, toolInputSchema } from '../tool';
import { withoutLargeMedia } from '../withoutMedia';
import { fillStep } from './modelStep';
import { readArgs } from './readArgs';
import type { Turn } from './turn';

/** A call that a model has written into its answer, where it calls nothing. */
interface WrittenCall {
  name: string;
  args: unknown;
  /** Where it begins. */
  at: number;
}

/** Some models have marks of their own; others write a block of code, or the bare object in a line of its own. */
const BEGINNINGS = /(?:^|```[\w-]*|<tool_call>)\s*(?=\{)/gm;
const CALLS_BEFORE = /(?:<tool_call>(?:(?!<tool_call>)[\s\S])*<\/tool_call>\s*)+$/;

function findWrittenCall(text: string): WrittenCall | undefined {
  const whole = text
    .trimEnd()
    .replace(/(?:```|<\/tool_call>)$/, '')
    .trimEnd();
  if (!whole.endsWith('}')) return undefined;
  for (const { index, 0: mark } of whole.matchAll(BEGINNINGS)) {
    const record = parse(whole.slice(index + mark.length));
    if (record === undefined) continue;
    const { name, arguments: args, parameters = {} } = record;
    const before = whole.slice(0, index).replace(CALLS_BEFORE, '').trimEnd();
    return typeof name === 'string' ? { name, args: args ?? parameters, at: before.length } : undefined;
  }
  return undefined;
}

function parse(json: string): Record<string, unknown> | undefined {
  try {
    return JSON.parse(json);
  } catch {
    return undefined;
  }
}

const MEANT =
  'Your answer ends in a call that is only written there: nothing was called. If you meant it, make the call now. If not, answer "no".';

/**
 * Asks a model once whether it meant the call that it has only written. When it then calls, the text gives way to what is
 * called; else it may stand there on purpose, and nobody hears of the question.
 */
export async function askForWrittenCall(turn: Turn, step: RunEntry): Promise<void> {
  const { state, scope } = turn;
  const written = step.calls ? undefined : findWrittenCall(state.lastText);
  if (!written || !(await isOffered(turn, written))) return;
  const said = state.transcript;
  const answer: RunEntry = { role: 'assistant', text: '' };
  try {
    state.transcript = [...said, { role: 'user', text: MEANT, kind: 'feedback' }];
    await fillStep(turn, answer, { isQuiet: true });
  } catch (error) {
    scope.signal.throwIfAborted();
    console.warn('[agents] A model was not asked for a call that it has written:', error);
    return;
  } finally {
    state.transcript = said;
  }
  if (!answer.calls) return;
  takeBack(turn, step, written);
  const { calls, hasCutCall, reasoning, reasoningField } = answer;
  Object.assign(step, { calls, hasCutCall, reasoning, reasoningField });
  state.end = 'unfinished';
  turn.config.memory.remember(state.thread, step);
  for (const { id, name, args } of calls ?? []) {
    turn.emit('tool-call', { toolCallId: id, toolName: name, args });
  }
}

async function isOffered({ tools }: Turn, { name, args }: WrittenCall): Promise<boolean> {
  const tool = tools.get(tools.idOf(name) ?? '');
  if (!tool) return false;
  try {
    const text = typeof args === 'string' ? args : JSON.stringify(args);
    await checkToolInput(tool, readArgs(text, toolInputSchema(tool)));
    return true;
  } catch {
    return false;
  }
}

function takeBack(turn: Turn, step: RunEntry, { at }: WrittenCall): void {
  const { state } = turn;
  const written = state.lastText.slice(at);
  state.reply = state.reply.slice(0, state.reply.length - written.length);
  state.lastText = state.lastText.slice(0, at);
  step.text = withoutLargeMedia(state.lastText);
  turn.emit('text-taken-back', { text: written });
}
