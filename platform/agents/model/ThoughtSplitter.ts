const OPENING = '<think>';
const CLOSING = '</think>';

interface Pieces {
  thought: string;
  text: string;
}

/** Some models think aloud in the answer itself: what they put between these marks at its beginning is no part of it. */
export class ThoughtSplitter {
  #at: 'start' | 'thought' | 'gap' | 'text' = 'start';
  /** May be the beginning of a mark. */
  #held = '';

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
    }
    return { thought, text: rest };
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
