import { fileBaseName } from '../../stores';

const ORDERED_FILES = ['topic.md', 'research.md', 'script.md', 'storyboard.md', 'assets-prompts.md'];

// A storyboard is often called a script too, so its words are looked for first.
const RANKS_BY_NAME: [RegExp, number][] = [
  [/主题|topic/, 0],
  [/调研|research/, 1],
  [/分镜|storyboard/, 3],
  [/提示词|prompt/, 4],
  [/脚本|script/, 2],
];

/** The place of a document in the order of production, 5 for one outside it. */
export function documentOrderRank(document: { relativePath: string; displayName: string }): number {
  const known = ORDERED_FILES.indexOf(fileBaseName(document.relativePath).toLowerCase());
  if (known >= 0) return known;
  const name = document.displayName.toLowerCase();
  return RANKS_BY_NAME.find(([words]) => words.test(name))?.[1] ?? 5;
}
