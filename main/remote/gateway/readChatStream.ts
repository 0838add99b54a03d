import { messageOf } from '../../../common/errors';
import { type AnswerEnd, ModelFault, readAnswer } from '../../../platform/agents';
import { NoAnswer } from '../request';

/** The answer has broken off. What came is paid for, so nothing asks again but the user. */
export class BrokenAnswer extends Error {
  override readonly name = 'BrokenAnswer';
}

/**
 * Reads a streamed chat answer and returns its text, and how it ended. `onDelta` hears of each new piece, with the text so
 * far: that begins anew where all before was a thought. Half an answer is none.
 */
export async function readChatStream(
  response: Response,
  onDelta: (piece: string, text: string) => void,
): Promise<{ text: string; end: AnswerEnd }> {
  let text = '';
  try {
    for await (const part of readAnswer(response)) {
      if (part.type === 'text-taken-back') text = '';
      if (part.type === 'finish') return { text, end: part.end };
      if (part.type !== 'text') continue;
      text += part.text;
      onDelta(part.text, text);
    }
  } catch (error) {
    const isBroken = error instanceof ModelFault || (text !== '' && error instanceof NoAnswer);
    throw isBroken ? new BrokenAnswer(messageOf(error), { cause: error }) : error;
  }
  throw new BrokenAnswer('The answer has no end');
}
