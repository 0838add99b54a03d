/*
 * Checks that a user's edits survive merging into the text of a run, on the real agent texts with
 * every line edited in turn, and then on small made-up ones.
 */
import { expect, test } from 'vitest';
import { AGENT_DEFINITIONS, getAgentInstructions } from './agentDefinitions';
import { mergeInstructions } from './mergeInstructions';
import type { RunKind } from './sections';

const RUNS: RunKind[][] = [
  ['general'],
  ['general', 'plan'],
  ['short-drama', 'series', 'plan'],
  ['talking-head', 'no-storage'],
];
const MINE = '- 每句台词不超过十个字。';
/**
 * Takes the eight agents after the orchestrator and leaves out the direct-call texts behind them.
 * The cast to one id only satisfies the parameter type of getAgentInstructions.
 */
const agents = AGENT_DEFINITIONS.slice(1, 9) as { id: 'researcher'; defaultInstructions: string }[];

test.each(agents)(
  'a line of the user’s own stays in $id, and the rest is the text of the run',
  ({ id, defaultInstructions: base }) => {
    const lines = base.split('\n');
    for (const kinds of RUNS) {
      const run = getAgentInstructions(id, new Set(kinds));
      const merge = (text: string) => mergeInstructions({ text, base }, run);
      expect(merge(base)).toBe(run);
      expect(merge(`${base}\n\n${MINE}`)).toBe(`${run}\n\n${MINE}`);
      expect(merge(`${MINE}\n${base}`)).toBe(`${MINE}\n${run}`);
      lines.forEach((_, at) => {
        expect(merge(lines.toSpliced(at, 0, MINE).join('\n')).split('\n')).toContain(MINE);
        expect(merge(lines.toSpliced(at, 1, MINE).join('\n')).split('\n')).toContain(MINE);
      });
      // Blank lines that it shares with the base must not let pieces of the run in.
      const own = '# 我的规则\n\n- 简短。\n- 不押韵。\n\n写完再读一遍。';
      expect(merge(own)).toBe(own);
    }
  },
);

// In the first row D and mine both follow C, a conflict over an empty stretch of the base; the
// built-in D goes first, then mine.
test.each([
  ['a new version', 'A\nB\nC\nmine', 'A\nB\nC', 'A\nnew B\nC\nD', 'A\nnew B\nC\nD\nmine'],
  ['a line that both have changed', 'A\nmine\nC', 'A\nB\nC', 'A\nnew B\nC', 'A\nmine\nC'],
  ['a line that was taken out', 'A\nC', 'A\nB\nC', 'A\nB\nC\nD', 'A\nC\nD'],
  ['a copy of an earlier version', 'A\nmine', undefined, 'A\nB', 'A\nmine'],
])('%s', (_, text, base, builtIn, merged) => {
  expect(mergeInstructions({ text, base }, builtIn)).toBe(merged);
});
