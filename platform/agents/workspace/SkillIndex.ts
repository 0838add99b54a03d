import type { Skill, SkillHit } from '../types/workspace';

export interface SearchRules {
  /** How much a repeated word adds (BM25). */
  k1: number;
  /** How much a long text is held against a skill (BM25). */
  b: number;
  minTokenLength: number;
  tokenize(text: string): string[];
}

/** What the search knows of a skill. */
interface SkillWords {
  counts: ReadonlyMap<string, number>;
  length: number;
}

/** Finds skills by their words: id, name, description and instructions. Of skills with one id the last one counts. */
export class SkillIndex {
  /** The stronger of two skills comes later. */
  readonly skills: ReadonlyMap<string, Skill>;
  readonly #rules: SearchRules;
  /** Counted at the first search: with many skills it takes a while, and nobody should wait for it at the start. */
  readonly #words: WeakMap<Skill, SkillWords>;

  constructor(rules: SearchRules, skills: readonly Skill[], base?: SkillIndex) {
    this.#rules = rules;
    this.#words = base ? base.#words : new WeakMap();
    const all = new Map(base?.skills);
    for (const skill of skills) {
      all.delete(skill.id);
      all.set(skill.id, skill);
    }
    this.skills = all;
  }

  search(query: string, limit: number): SkillHit[] {
    const words = new Set(this.#tokens(query));
    const all = [...this.skills.values()].map((skill) => ({ skill, ...this.#wordsOf(skill) }));
    const average = all.reduce((sum, { length }) => sum + length, 0) / (all.length || 1);
    const rarity = new Map(
      [...words].map((word) => {
        const having = all.filter(({ counts }) => counts.has(word)).length;
        return [word, Math.log(1 + (all.length - having + 0.5) / (having + 0.5))];
      }),
    );
    const { k1, b } = this.#rules;
    return all
      .map(({ skill: { id, name, description }, counts, length }) => {
        let score = 0;
        for (const [word, weight] of rarity) {
          const count = counts.get(word) ?? 0;
          score += (weight * count * (k1 + 1)) / (count + k1 * (1 - b + (b * length) / average));
        }
        return { id, name, description, score };
      })
      .filter(({ score }) => score > 0)
      .sort((one, other) => other.score - one.score)
      .slice(0, limit);
  }

  #wordsOf(skill: Skill): SkillWords {
    const known = this.#words.get(skill);
    if (known) return known;
    const counts = new Map<string, number>();
    const tokens = this.#tokens([skill.id, skill.name, skill.description, skill.content].join('\n'));
    for (const token of tokens) counts.set(token, (counts.get(token) ?? 0) + 1);
    const words = { counts, length: tokens.length };
    this.#words.set(skill, words);
    return words;
  }

  #tokens(text: string): string[] {
    return this.#rules.tokenize(text).filter((token) => token.length >= this.#rules.minTokenLength);
  }
}
