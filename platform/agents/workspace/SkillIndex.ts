import type { Skill, SkillHit } from '../types';

export interface SearchRules {
  /** How much a repeated word adds (BM25). */
  k1: number;
  /** How much a long text is held against a skill (BM25). */
  b: number;
  minTokenLength: number;
  tokenize(text: string): string[];
}

interface Indexed {
  skill: Skill;
  counts: Map<string, number>;
  length: number;
}

/** Finds skills by their words: id, name, description and instructions. Of skills with one id the last one counts. */
export class SkillIndex {
  readonly skills: ReadonlyMap<string, Skill>;
  readonly #rules: SearchRules;
  readonly #indexed: Map<string, Indexed>;

  constructor(rules: SearchRules, skills: readonly Skill[], base?: SkillIndex) {
    this.#rules = rules;
    this.#indexed = new Map(base ? base.#indexed : []);
    for (const skill of skills) this.#indexed.set(skill.id, this.#read(skill));
    this.skills = new Map([...this.#indexed].map(([id, { skill }]) => [id, skill]));
  }

  search(query: string, limit: number): SkillHit[] {
    const words = new Set(this.#tokens(query));
    const all = [...this.#indexed.values()];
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

  #read(skill: Skill): Indexed {
    const counts = new Map<string, number>();
    const tokens = this.#tokens([skill.id, skill.name, skill.description, skill.content].join('\n'));
    for (const token of tokens) counts.set(token, (counts.get(token) ?? 0) + 1);
    return { skill, counts, length: tokens.length };
  }

  #tokens(text: string): string[] {
    return this.#rules.tokenize(text).filter((token) => token.length >= this.#rules.minTokenLength);
  }
}
