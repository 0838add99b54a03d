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
const BEGINNINGS = /(?:^[ \t]*|(?:```[\w-]*|<tool_call>)\s*)(?=\{)/gm;
/** So many letters are read in search of a call: in a long answer every line may begin like one, and be read to the end. */
const MOST_READ = 50_000_000;

export function findWrittenCall(text: string): WrittenCall | undefined {
  const whole = text
    .trimEnd()
    .replace(/(?:```|<\/tool_call>)$/, '')
    .trimEnd();
  if (!whole.endsWith('}')) return undefined;
  let read = 0;
  for (const { index, 0: mark } of whole.matchAll(BEGINNINGS)) {
    const json = whole.slice(index + mark.length);
    const record = parse(json);
    if (record === undefined) {
      read += json.length;
      if (read > MOST_READ) break;
      continue;
    }
    const { name, arguments: args, parameters = {} } = record;
    const at = withoutLastCalls(whole.slice(0, index)).length;
    return typeof name === 'string' ? { name, args: args ?? parameters, at } : undefined;
  }
  return undefined;
}

function withoutLastCalls(text: string): string {
  let rest = text.trimEnd();
  while (rest.endsWith('</tool_call>')) {
    const start = rest.lastIndexOf('<tool_call>');
    if (start < 0) break;
    rest = rest.slice(0, start).trimEnd();
  }
  return rest;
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
