const MOST_CHARACTERS = 50_000;

/** A web page as a model gets it. */
export interface Page {
  title: string;
  content: string;
  /** Of the whole page, also when the content is cut. */
  wordCount: number;
}

export function toPage(title: string, text: string): Page {
  const wordCount = text.match(/\S+/g)?.length ?? 0;
  return { title, content: text.slice(0, MOST_CHARACTERS), wordCount };
}
