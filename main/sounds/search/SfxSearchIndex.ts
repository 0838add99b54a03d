import type { SfxCatalogEntry } from '../../../common/sounds';
import type { Database, SqlValue } from '../../../platform/database';
import { type SearchWord, searchWordsOf } from './searchWords';
import { segmentForIndex } from './segmentText';

type Source = SfxCatalogEntry['source'];

export interface SfxSearchHit {
  entryId: string;
  source: Source;
  /** The share of the search that the sound covers. */
  score: number;
  rawBm25: number;
  reason: string;
}

const SCHEMA = `
CREATE VIRTUAL TABLE IF NOT EXISTS sfx_search_fts USING fts5(
  entry_id UNINDEXED, source UNINDEXED, name, category_id, aliases, tags, prompt_examples, tokenize = 'unicode61'
);`;

/** What a word that says nothing weighs beside the others. */
const FILLER_WEIGHT = 0.1;
/** A word's rarity is judged as if there were this many sounds more: one of three alone would not be rare. */
const FURTHER_SOUNDS = 100;

/** Finds sounds by words: one row for each sound, its texts cut into words. */
export class SfxSearchIndex {
  constructor(private readonly database: Database) {
    const older = "SELECT 1 FROM pragma_table_info('sfx_search_fts') WHERE name = 'category'";
    if (database.execute(older).rows.length > 0) database.script('DROP TABLE sfx_search_fts');
    database.script(SCHEMA);
  }

  isEmpty(): boolean {
    return this.count() === 0;
  }

  /** To be called within a transaction, like all that follows but `search`. */
  removeSource(source: Source): void {
    this.database.execute({ sql: 'DELETE FROM sfx_search_fts WHERE source = ?', args: [source] });
  }

  remove(entryId: string): void {
    this.database.execute({ sql: 'DELETE FROM sfx_search_fts WHERE entry_id = ?', args: [entryId] });
  }

  /** The sound must not have a row yet. */
  add(entry: SfxCatalogEntry): void {
    const lists = [entry.aliases, entry.tags, entry.promptExamples].map((list) => list.join(' '));
    const texts = [entry.name, entry.categoryId, ...lists].map(segmentForIndex);
    const sql = 'INSERT INTO sfx_search_fts VALUES (?, ?, ?, ?, ?, ?, ?)';
    this.database.execute({ sql, args: [entry.id, entry.source, ...texts] });
  }

  /** Every sound that scores at least `minScore`, the best first. Without a prompt all of the category, at 0. */
  search({
    prompt = '',
    categoryId = '',
    minScore,
  }: {
    prompt?: string;
    categoryId?: string;
    minScore: number;
  }): SfxSearchHit[] {
    const category = segmentForIndex(categoryId);
    const inCategory = category ? ' AND category_id = ?' : '';
    const args = category ? [category] : [];
    if (!prompt.trim()) {
      return category && minScore <= 0 ? this.find(`1${inCategory}`, args).map((row) => hitOf(row, 0)) : [];
    }
    const words = searchWordsOf(prompt);
    const telling = words.filter(({ isFiller }) => !isFiller);
    const searched = telling.length > 0 ? telling : words;
    if (searched.length === 0) return [];

    const scores = this.scoresOf(words);
    const [condition, values] = conditionOf(searched);
    return this.find(condition + inCategory, [...values, ...args])
      .map((row) => hitOf(row, scores.get(row.entry_id) ?? 0))
      .filter(({ score }) => score >= minScore)
      .sort((first, second) => second.score - first.score);
  }

  /** How much of the words each sound covers, from 0 to 1. Rare words count more, and so do those that no sound has. */
  private scoresOf(words: SearchWord[]): Map<string, number> {
    const all = this.count() + FURTHER_SOUNDS;
    const covered = new Map<string, number>();
    let sum = 0;
    for (const word of words) {
      const [condition, args] = conditionOf([word]);
      const sql = `SELECT entry_id FROM sfx_search_fts WHERE ${condition}`;
      const { rows } = this.database.execute<{ entry_id: string }>({ sql, args });
      const weight = word.isFiller ? FILLER_WEIGHT : Math.log(all / (rows.length + 1));
      sum += weight;
      for (const { entry_id: id } of rows) covered.set(id, (covered.get(id) ?? 0) + weight);
    }
    return new Map([...covered].map(([id, weight]) => [id, Math.min(weight / sum, 1)]));
  }

  private count(): number {
    const sql = 'SELECT count(*) AS count FROM sfx_search_fts';
    return this.database.execute<{ count: number }>(sql).rows[0]!.count;
  }

  private find(condition: string, args: SqlValue[]): FoundRow[] {
    const rank = condition.startsWith('sfx_search_fts MATCH') ? 'bm25(sfx_search_fts)' : '0';
    const sql = `SELECT entry_id, source, ${rank} AS raw FROM sfx_search_fts WHERE ${condition} ORDER BY raw`;
    return this.database.execute<FoundRow>({ sql, args }).rows;
  }
}

interface FoundRow {
  entry_id: string;
  source: Source;
  raw: number;
}

function hitOf({ entry_id, source, raw }: FoundRow, score: number): SfxSearchHit {
  return { entryId: entry_id, source, score, rawBm25: raw, reason: `bm25=${raw.toFixed(2)}` };
}

/** Holds for sounds with any of the words, which are all parts or none is. */
function conditionOf(words: SearchWord[]): [sql: string, args: string[]] {
  const forms = words.flatMap((word) => word.forms);
  if (words[0]?.isPart) {
    const texts = "(name || ' ' || aliases || ' ' || tags)";
    return [`(${forms.map(() => `instr(${texts}, ?) > 0`).join(' OR ')})`, forms];
  }
  return ['sfx_search_fts MATCH ?', [forms.map((form) => `"${form.replaceAll('"', '""')}"`).join(' OR ')]];
}
