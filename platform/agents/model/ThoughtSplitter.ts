const OPENING = '<think>';
const CLOSING = '</think>';

interface Pieces {
  thought: string;
  text: string;
  /** All that was given as text before was a thought as well. */
  takesBack?: true;
}

/**
 * Some models think aloud in the answer itself: what they put between these marks at its beginning is no part of it. Some
 * services send the closing mark alone.
 */
export class ThoughtSplitter {
  #at: 'start' | 'thought' | 'gap' | 'text' = 'start';
  /** May be the beginning of a mark. */
  #held = '';
  /** The text so far, as long as it may turn out to be a thought. */
  #doubtful: string | undefined = '';

  add(piece: string): Pieces {
    let rest = this.#held + piece;
    this.#held = '';
    let thought = '';
    if (this.#at === 'start') {
      const begun = rest.trimStart();
      if (begun.length < OPENING.length && OPENING.startsWith(begun)) {
        this.#held = rest;
        return { thought, text: '' };
      }
      this.#at = begun.startsWith(OPENING) ? 'thought' : 'text';
      if (this.#at === 'thought') rest = begun.slice(OPENING.length);
    }
    if (this.#at === 'thought') {
      const end = rest.indexOf(CLOSING);
      if (end < 0) {
        const kept = partOfMark(rest);
        this.#held = rest.slice(rest.length - kept);
        return { thought: rest.slice(0, rest.length - kept), text: '' };
      }
      thought = rest.slice(0, end);
      rest = rest.slice(end + CLOSING.length);
      this.#at = 'gap';
    }
    if (this.#at === 'gap') {
      rest = rest.trimStart();
      if (rest) this.#at = 'text';
      this.#doubtful = undefined;
    }
    return this.#afterLoneMark(rest) ?? { thought, text: rest };
  }

  #afterLoneMark(piece: string): Pieces | undefined {
    if (this.#doubtful === undefined) return undefined;
    const isTold = this.#doubtful !== '';
    const from = Math.max(0, this.#doubtful.length - CLOSING.length);
    this.#doubtful += piece;
    // Whoever writes about such marks names the opening one first.
    if (this.#doubtful.includes(OPENING, from)) this.#doubtful = undefined;
    const end = this.#doubtful?.indexOf(CLOSING, from) ?? -1;
    if (!this.#doubtful || end < 0) return undefined;
    const thought = this.#doubtful.slice(0, end);
    const text = this.#doubtful.slice(end + CLOSING.length).trimStart();
    this.#doubtful = undefined;
    this.#at = text ? 'text' : 'gap';
    return { thought, text, ...(isTold && { takesBack: true }) };
  }

  /** What was held back for a mark that did not come. */
  end(): Pieces {
    const held = this.#held;
    this.#held = '';
    return this.#at === 'thought' ? { thought: held, text: '' } : { thought: '', text: held };
  }
}

/** The answer alone, for who has all of it. */
export function withoutThoughts(answer: string): string {
  const thoughts = new ThoughtSplitter();
  return thoughts.add(answer).text + thoughts.end().text;
}

/** How many letters at the end may belong to a closing mark. */
function partOfMark(text: string): number {
  for (let length = Math.min(CLOSING.length - 1, text.length); length > 0; length -= 1) {
    if (CLOSING.startsWith(text.slice(-length))) return length;
  }
  return 0;
}
