/*
 * Answers searches and page reads from what a test has put in memory. The routes are set up in the
 * constructors but look into the maps at each request, so a test may add results or pages while
 * the server runs.
 */
import { type Answer, Double } from './kit';

interface SearchResult {
  title: string;
  url: string;
  content: string;
}

/** The web-search server: results by the words asked for, else one that repeats them. */
export class SearchDouble extends Double {
  readonly results = new Map<string, SearchResult[]>();

  constructor() {
    super('search');
    this.route('GET', '/search', ({ query }) => {
      const { q = '', format } = query;
      if (format !== 'json') return { status: 403, body: 'Forbidden' };
      const repeated = [
        { title: `About ${q}`, url: 'https://example.com/', content: `All there is to know about ${q}.` },
      ];
      // A list stored empty stays empty; the made-up result is for words without an entry.
      return { json: { query: q, results: this.results.get(q) ?? repeated } };
    });
  }
}

/** The page-to-text reader, asked with the page's full address after its own. */
export class PagesDouble extends Double {
  private readonly texts = new Map<string, string>();

  constructor() {
    super('pages');
    // The slice drops the slash before the address, and `search` goes back on, since `texts` is
    // keyed by the whole address.
    this.route('GET', '/https?:/.*', ({ path, search }) => this.read(path.slice(1) + search));
  }

  put(page: string, title: string, text: string): void {
    this.texts.set(page, `Title: ${title}\n\nURL Source: ${page}\n\nMarkdown Content:\n${text}`);
  }

  private read(page: string): Answer {
    const text = this.texts.get(page);
    if (!text) return { status: 422, body: `Failed to load ${page}` };
    return { headers: { 'content-type': 'text/plain; charset=utf-8' }, body: text };
  }
}
