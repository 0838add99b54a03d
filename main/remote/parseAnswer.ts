/** A service has answered something else than JSON, as a rule the page of something on the way to it. */
export class NonsenseAnswer extends Error {
  override readonly name = 'NonsenseAnswer';
}

/** It went on past what was allowed for it. */
export class AnswerTooLarge extends NonsenseAnswer {}

/** Reads the answer of a service. */
export function parseAnswer(text: string) {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new NonsenseAnswer('The answer is no JSON', { cause });
  }
}
