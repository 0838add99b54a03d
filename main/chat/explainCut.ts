import type { MessagePart } from '../../common/chat';
import type { AnswerEnd } from '../../platform/agents';
import { translateMain } from '../requests';

const WORDS: Record<Exclude<AnswerEnd, 'whole'>, { reply: string; text: string }> = {
  cut: { reply: 'chatRuns.replyCut', text: 'chatRuns.textNotFinished' },
  filtered: { reply: 'chatRuns.replyFiltered', text: 'chatRuns.replyFiltered' },
  empty: { reply: 'chatRuns.replyEmpty', text: 'chatRuns.replyEmpty' },
  unfinished: { reply: 'chatRuns.stepLimit', text: 'chatRuns.textNotFinished' },
};

/**
 * Why an agent's reply in a chat is not all that it had to say; nothing when it is. Who has said or done something need
 * not have a last word.
 */
export function explainCut(end: AnswerEnd, parts: readonly MessagePart[]): string | undefined {
  const hasDone = parts.some(({ type, content }) => type !== 'text' || content.trim());
  if (end === 'whole' || (end === 'empty' && hasDone)) return undefined;
  return translateMain(WORDS[end].reply);
}

/** The same for a text that is written in one go: nobody can ask for its rest. */
export function explainCutText(end: AnswerEnd): string | undefined {
  return end === 'whole' ? undefined : translateMain(WORDS[end].text);
}
